/*
 * Checks how documents are formatted: only the bodies of scripts and style sheets change, and the
 * mapping still leads from each place to its counterpart. No indent is passed, so the default of
 * four blanks applies.
 */
import { expect, test } from 'vitest';
import { lineEndings } from '../../../foundation/text/text.ts';
import { FormatterSourceMappingImpl } from '../../../workspace/formatter-source-mapping.ts';
import { format } from './format.ts';

const document = `<!doctype html><SCRIPT src="a.js"></SCRIPT>
<style>a{b:c}</style><br/><script type=module>import a from"b";</script >
<script type="text/template"><p>{{a}}</p></script>
<!-- <script>a;b</script> --><p>
<script>if(a)b</script><p>`;

test('formats scripts and style sheets, and leaves the markup alone', () => {
  const { content, mapping } = format({ mimeType: 'text/html', content: document });
  // A line feed follows each opening tag, even if the body is empty or, like the template, comes
  // back unchanged. The script in the comment gets none.
  expect(content).toBe(`<!doctype html><SCRIPT src="a.js">
</SCRIPT>
<style>
a {
    b: c
}
</style><br/><script type=module>
import a from "b";
</script >
<script type="text/template">
<p>{{a}}</p></script>
<!-- <script>a;b</script> --><p>
<script>
if (a)
    b
</script><p>`);

  // Every character that is not white space is found again, in both directions.
  const lines = content.split('\n');
  const locations = new FormatterSourceMappingImpl(lineEndings(document), lineEndings(content), mapping);
  document.split('\n').forEach((text, line) => {
    for (const { 0: character, index: column } of text.matchAll(/\S/g)) {
      const [toLine, toColumn] = locations.originalToFormatted(line, column);
      // An equal character elsewhere would pass this check; the way back below proves that it is
      // the same one.
      expect(lines[toLine][toColumn]).toBe(character);
      expect(locations.formattedToOriginal(toLine, toColumn)).toEqual([line, column]);
    }
  });
});

test('a document without either stays as it is', () => {
  const content = '<p>a\n <b>b</b></p>';
  expect(format({ mimeType: 'text/html', content })).toEqual({
    content,
    mapping: { original: [0], formatted: [0] },
  });
});
