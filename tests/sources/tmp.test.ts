/*
 * Walks through setting breakpoints in a script and its pretty-printed form, then reloading, and
 * prints the state after each step. It asserts nothing itself, and fails only where an action or a
 * wait does. Each line that `log` prints sets the marks in the editor beside the stored
 * breakpoints and the list in the pane.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { test } from '../browser.ts';
import { SourcesDesk, storedData } from './sources-desk.ts';

test('roads', async ({ phone, open }) => {
  // Bound, because the original is called below as a plain function and would lose its `this`.
  const answer = phone.answer.bind(phone);
  phone.answer = async (session, command) => {
    const reply = await answer(session, command);
    // Delays each reply by 20 to just under 150 ms.
    await wait(20 + Math.random() * 130);
    return reply;
  };
  const page = await open(storedData);
  const desk = new SourcesDesk(page);
  const log = async (name: string) => {
    await wait(1200);
    // A disabled breakpoint with a condition at `lineNumber` 2, whose id starts with `deob` and
    // ends in `/widget.js`, prints as `widget.js~:3?-`.
    const stored = await page.evaluate(() => JSON.parse(localStorage.breakpoints ?? '[]').map((b: any) => `${b.sourceFileId.split('/').at(-1)}${b.sourceFileId.startsWith('deob') ? '~' : ''}:${b.lineNumber + 1}${b.condition && '?'}${b.enabled ? '' : '-'}`));
    const pane = await page.locator('.breakpoint-list li, .breakpoints-list li').allInnerTexts().catch(() => []);
    console.log(name, '| marks', (await desk.marks()).join(' '), '| stored', stored.join(' '), '| pane', pane.map(t => t.replace(/\s+/g, ' ').slice(0, 40)).join(' ; '));
  };
  await desk.openFile('widget.js');
  await log('open');
  await page.screenshot({ path: '/tmp/breakpoints/1.png' });
  await desk.lineNumber(1).click();
  await log('click 1');
  await page.getByTitle(/pretty/i).first().click();
  await wait(1500);
  await log('pretty');
  await page.screenshot({ path: '/tmp/breakpoints/2.png' });
  await desk.choose(desk.lineNumber(3), 'Add Conditional Breakpoint');
  await page.keyboard.insertText('x > 1');
  await page.keyboard.press('Enter');
  await desk.lineNumber(4).click();
  await desk.lineNumber(5).click();
  await log('three pretty');
  await page.keyboard.press('F5');
  await log('F5');
  await page.screenshot({ path: '/tmp/breakpoints/3.png' });
  await page.reload();
  await wait(1000);
  await desk.openFile('widget.js');
  await log('new window');
  await page.getByTitle(/pretty/i).first().click();
  await log('pretty toggled');
  await page.screenshot({ path: '/tmp/breakpoints/4.png' });
});
