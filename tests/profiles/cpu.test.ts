/*
 * Tests the CPU profiler's panel from recording to source, and from a saved file back to the same
 * numbers. Recordings use the shop page; refusals, silence and damaged files are scripted through
 * the phone or built as text. The Profiles helper works the sidebar, the record button and the
 * files, while the small functions below read the rows of the current presentation. Several tests
 * compare a later state with one read earlier, so that first reading must wait until the rows are
 * complete.
 */
import { expect } from 'vitest';
import { profileOf } from '../../scrutor/profiles/cpu/testing.ts';
import { test } from '../browser.ts';
import type { ScriptedPhone } from '../scripted-phone.ts';
import { Profiles } from './testing.ts';

const profile = profileOf(['main work', 'main']);

const present = (profiles: Profiles, label: string) =>
  profiles.find('.profiles-status-bar select').selectOption({ label });
/**
 * The name must match exactly, as one function's name may be part of another's.
 */
const row = (profiles: Profiles, name: string) =>
  profiles.find('.data-grid tr.revealed').filter({ has: profiles.page.getByText(name, { exact: true }) });
const rows = (profiles: Profiles) => profiles.find('.data-grid tr.revealed').allTextContents();

/** Some 400 ms: every function of the shop has had its turn. */
async function record(profiles: Profiles, phone: ScriptedPhone): Promise<void> {
  await profiles.button.click();
  // Time is counted from the moment the start command has reached the phone, not from the click.
  await phone.command('Profiler.start');
  await profiles.page.waitForTimeout(400);
  await profiles.button.click();
  await row(profiles, 'addToCart').waitFor();
}

test('a profile of the shop reads the same in its three presentations, and a bar leads to its source', async ({
  phone,
  open,
}) => {
  const page = await open('scrutor.html?page=2');
  const profiles = await Profiles.show(page);
  await record(profiles, phone);
  expect(await profiles.items()).toEqual(['Profile 1']);
  // parseFloat takes one argument, so it can be handed to map directly: the index that map also
  // passes is ignored. It drops whatever follows the number in a cell.
  const timesOf = async (name: string) =>
    (await row(profiles, name).locator('td.right').allTextContents()).map(Number.parseFloat);
  const [self, total] = await timesOf('onClick');
  await present(profiles, 'Top Down');
  // The same two numbers must come out of the tree seen from the other end.
  await expect.poll(() => timesOf('onClick')).toEqual([self, total]);

  await present(profiles, 'Flame Chart');
  await profiles.find('.chart-container .resources-divider-label').first().waitFor({ state: 'attached' });
  const { x, y, height } = (await profiles.find('.chart-container canvas').boundingBox())!;
  // Left edge and width of the visible part as plain numbers, read from the inline style with the
  // unit cut off.
  const window = () =>
    profiles
      .find('.overview-grid-window')
      .evaluate(({ style }) => [style.left, style.width].map(Number.parseFloat));
  await page.mouse.move(x + 100, y + 50);
  // Zooms in, so that a single call gets wide enough to be hit by the pointer.
  await page.mouse.wheel(0, -3000);
  await expect.poll(async () => (await window())[1]).toBeLessThan(10);
  // Back to the start, where the visitor's click comes first.
  for (let pull = 0; (await window())[0] > 0 && pull < 5; pull++) {
    await page.mouse.move(x + 20, y + 50);
    await page.mouse.down();
    await page.mouse.move(x + 1000, y + 50);
    await page.mouse.up();
  }
  const info = () => profiles.find('.entry-info td + td').allTextContents();
  let nudge = 0;
  await expect
    .poll(async () => {
      // The pointer alternates between 16 and 17 pixels from the left, so every poll really moves
      // it and the chart looks again at what lies below. Five pixels above the bottom is the
      // outermost call.
      await page.mouse.move(x + 16 + (nudge++ % 2), y + height - 5);
      return (await info())[0];
    })
    .toBe('onClick');
  // Precision 0 allows a difference of less than 0.5, as the two presentations round differently.
  expect(Number.parseFloat((await info())[5])).toBeCloseTo(total, 0);

  // The pointer still rests on the onClick bar from the polling above, so pressing here opens that
  // function.
  await page.mouse.down();
  await page.mouse.up();
  await page.locator('.panel.sources .cm-highlight', { hasText: 'function onClick(' }).waitFor();
});

test('a tree is as new after two focuses, an exclusion and a restore; its file gives the same numbers', async ({
  phone,
  open,
}) => {
  const page = await open('scrutor.html?page=2');
  const profiles = await Profiles.show(page);
  await record(profiles, phone);
  await present(profiles, 'Top Down');
  // Below its callers now.
  await row(profiles, 'priceOf').waitFor({ state: 'detached' });
  // Places are shown in the original files only after a while; rows read before that would differ
  // from the later ones by their links alone.
  await profiles.panel.getByText('cart.ts:').first().waitFor();
  const atFirst = await rows(profiles);

  // The functions are taken from caller to callee. The arrow key opens the selected row, so that
  // the function of the next round can be reached.
  for (const [name, button] of [
    ['addToCart', 'Show only this function.'],
    ['totalOf', 'Show only this function.'],
    ['priceOf', 'Leave this function out.'],
  ]) {
    await row(profiles, name).locator('.self-column').click();
    await page.keyboard.press('ArrowRight');
    await page.getByTitle(button).click();
  }
  await expect.poll(() => row(profiles, 'priceOf').count()).toBe(0);
  // The second focus has replaced the first, so totalOf is now at the top.
  expect((await rows(profiles))[0]).toContain('totalOf');
  await page.getByTitle('Show all functions again.').click();
  await expect.poll(() => rows(profiles)).toEqual(atFirst);

  const { name, text } = await profiles.save('Profile 1');
  expect(name).toMatch(/^CPU-\d{8}T\d{6}\.cpuprofile$/);
  // The original is deleted first, so the rows compared below can only come from the file.
  await profiles.choose('Profile 1', 'Delete');
  await profiles.load('again.cpuprofile', text);
  await profiles.item('again').click();
  await expect.poll(() => rows(profiles)).toEqual(atFirst);
});

test("the page's own profiles are told at once, and wait for a panel that cannot be fetched", async ({
  phone,
  open,
}) => {
  const page = await open();
  await page.locator('.panel.network.visible').waitFor();
  let isServed = false;
  let refuse = () => {};
  const toBeRefused = new Promise<void>(resolve => (refuse = resolve));
  // Requests that arrive before isServed is set wait for refuse and then fail; later ones pass.
  await page.route('**/create-profiles-panel-*.js', route =>
    isServed ? route.continue() : toBeRefused.then(() => route.abort()),
  );
  await page.reload();
  await page.click('#tab-console');
  for (const title of ['first', 'second']) {
    // The names differ for each profile, so the row "in-second" proves which one is shown.
    const params = { id: title, location: {}, title, profile: profileOf([`in-${title}`]) };
    phone.push({ method: 'Profiler.consoleProfileFinished', params });
  }
  const link = page.locator('.console-message a', { hasText: 'second' });
  // The link appears while the panel's script is still held, so the console does not wait for the
  // panel.
  await link.waitFor();
  // Starts listening before the refusal, as the browser's message about the failed import could
  // otherwise be missed. Only after it has come is the script served.
  const refused = page.waitForEvent('console', message => message.text().includes('imported module'));
  refuse();
  await refused;

  isServed = true;
  await link.click();
  const profiles = new Profiles(page);
  await row(profiles, 'in-second').waitFor();
  // The profile that was not clicked has been kept through the failed load too.
  expect(await profiles.items()).toEqual(['first', 'second']);
});

test('a backend that refuses gives one error for a start, and files still load', async ({ phone, open }) => {
  // Two commands fail, but they belong to one start and must add up to one error.
  for (const command of ['enable', 'setSamplingInterval']) phone.refuse(`Profiler.${command}`, 'no');
  const page = await open();
  const profiles = await Profiles.show(page);
  await profiles.button.click();
  await expect.poll(profiles.errors).toEqual([expect.stringContaining('could not be started')]);
  // The failed start leaves no entry behind, and the button can be used again.
  expect([await profiles.items(), await profiles.button.textContent()]).toEqual([[], 'Start']);

  await profiles.load('kept.cpuprofile', JSON.stringify(profile));
  await profiles.item('kept').click();
  await row(profiles, 'work').waitFor();
});

test('a backend that never answers leaves a placeholder that can be deleted', async ({ phone, open }) => {
  for (const command of ['enable', 'setSamplingInterval', 'start', 'stop'])
    phone.ignore(`Profiler.${command}`);
  const page = await open();
  const profiles = await Profiles.show(page);
  await page.keyboard.press('Control+e');
  await expect.poll(() => profiles.button.textContent()).toBe('Stop');
  // The same key stops the recording. As the phone never answers, the placeholder stays until it
  // is deleted.
  await page.keyboard.press('Control+e');
  await profiles.item('Recording…').click();
  await page.keyboard.press('Delete');
  expect([await profiles.items(), await profiles.button.textContent()]).toEqual([[], 'Start']);
  expect(await page.locator('#error-warning-count').isVisible()).toBe(false);
});

test('damaged files say why they fail, and harm neither other profiles nor the next recording', async ({
  phone,
  open,
}) => {
  const profiles = await Profiles.show(await open('scrutor.html?page=2'));
  // Names that could be mistaken for built-in properties of an object or for markup. The no-break
  // space keeps the last one whole, since a plain space separates functions, as in "main work"
  // above.
  const names = profileOf(['constructor', '__proto__', '<img\u00a0src=x>']);
  // One file is sound, one breaks off in the middle of its JSON, and one is valid JSON of the
  // wrong shape.
  const files = { sound: JSON.stringify(names), cut: '{"head":', list: '[]' };
  for (const [name, text] of Object.entries(files)) {
    await profiles.load(`${name}.cpuprofile`, text);
    // A title with an asterisk is still at work; its absence means that this load has ended and
    // the next may begin.
    await expect.poll(async () => (await profiles.items()).at(-1)).toMatch(new RegExp(`^${name}: [^*]*$`));
  }
  expect(await profiles.items()).toEqual(['sound: Loaded', 'cut: Failed to load.', 'list: Failed to load.']);
  await expect
    .poll(async () => (await profiles.errors()).filter(text => text.includes('Failed to load')))
    .toEqual([
      expect.stringMatching(/'cut': .*JSON/),
      "Failed to load 'list': The file holds no CPU profile such as Scrutor saves.",
    ]);

  await record(profiles, phone);
  await profiles.item('sound').click();
  // The rows show the names letter for letter, so none was lost as a property or read as markup.
  await expect
    .poll(() => profiles.find('.revealed .function-column').allTextContents())
    .toEqual(['constructor', '__proto__', '<img\u00a0src=x>']);
});
