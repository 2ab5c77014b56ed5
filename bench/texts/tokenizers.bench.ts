/*
 * Times the tokenizers in the page on the same million characters of script as one line, as 5,000
 * lines and inside an HTML page, beside a plain cutting into words. A last row gives them a slash
 * that no second slash closes, followed by many brackets.
 */
import { type Row, type Stage, timeRow } from '../scene.ts';

/** 100 characters, so that two of them are a line that ends outside every literal. */
const statement =
  'function t(e,n){if(null==e)return[];var r=/^[a-z]+\\d*$/i.test(e.id)?e.w/2.5:0x1f;return r>>>n||"xy"}';

/** The tokenizers of the second editor. */
export default async function tokenizers({ inPage }: Stage): Promise<Row[]> {
  const page = inPage<typeof import('./tokenizers.page.ts')>('bench/texts/tokenizers.page.ts');
  // Two statements of 100 characters a line, 5,000 times, are 1,000,000 characters. Joined without
  // line breaks, they give the same text as one line.
  const lines = Array.from({ length: 5000 }, () => statement.repeat(2));
  const script = lines.join('');
  const baseline = `${(await page.cutIntoWords(script)).toFixed()} ms to cut it into words`;
  const asScript = (text: string[]) => page.tokenize('text/javascript', text);
  const asPage = await page.tokenize('text/html', [`<html><script>${script}</script></html>`]);
  return [
    timeRow('Tokens of 1 MB of script in one line', await asScript([script]), 300, baseline),
    timeRow('… in lines of 200 characters', await asScript(lines), 300, baseline),
    timeRow('… inside a page of one line', asPage, 600, baseline),
    timeRow('A slash and 10,000 pairs of square brackets', await asScript([`/${'[]'.repeat(10_000)}`]), 50),
  ];
}
