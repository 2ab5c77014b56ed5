/*
 * Builds parts of the console in an otherwise empty page and times them. Each exported function
 * sets up its own part, measures it and takes it out again, so that one page can serve several
 * calls in a row. They share untilPainted; the step through the search is measured by frameCost
 * instead.
 */
import '../../scrutor/ui/theme.css';
import '../../scrutor/ui/base.css';
import '../../scrutor/ui/icons.css';
import { ConsoleView } from '../../scrutor/console/console-view.ts';
import { DOMAgent } from '../../scrutor/dom/dom-agent.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { TextPrompt } from '../../scrutor/grids/prompt/text-prompt.ts';
import { startModels } from '../../scrutor/network/testing.ts';
import { ObjectPropertiesSection } from '../../scrutor/objects/object-property-tree.ts';
import { RemoteObject } from '../../scrutor/runtime/objects/remote-object.ts';
import { RuntimeModel } from '../../scrutor/runtime/runtime-model.ts';
import { ShortcutsScreen } from '../../scrutor/shell/shortcuts-screen.ts';
import { View } from '../../scrutor/ui/view/view.ts';
import { frameCost, timeNextFrame } from '../frame-cost.ts';

/** Pushes lines as the proxy does, then types into the filter and steps through a search. Times in ms, of the main thread. */
export async function fillAndFilter(count: number) {
  const backend = startModels();
  Velsor.runtimeModel = new RuntimeModel(Velsor.resourceTreeModel);
  Velsor.domAgent = new DOMAgent();
  Velsor.shortcutsScreen = new ShortcutsScreen();
  const page = new View();
  page.markAsRoot();
  page.element.className = 'fill';
  page.show(document.body);
  const view = new ConsoleView();
  view.show(page.element);

  const messages = Array.from(
    { length: count },
    (_, index) => `GET https://api.shop.test/v2/products?page=${index} was forwarded in ${index % 977} ms`,
  );
  const fill = await untilPainted(() => backend.report('Network.corvaneConsoleMessages', { messages }));
  const input = view.element.querySelector<HTMLInputElement>('.filter-text-filter > input')!;
  const letters: number[] = [];
  // The text is typed and erased again. 'page=1' stands in 11,111 of 20,000 lines, and the empty
  // text at the end clears the filter for the search.
  for (const text of ['p', 'pa', 'pag', 'page', 'page=', 'page=1', 'page=', 'page', '']) {
    input.value = text;
    // Setting the value from a script fires no event, so it is sent by hand.
    letters.push(await untilPainted(() => input.dispatchEvent(new Event('input'))));
  }
  const findBar = view.searchableView();
  findBar.element.querySelector<HTMLInputElement>('.search-replace')!.value = 'in 0 ms';
  findBar.showSearchField();
  const searchStep = await frameCost(() => findBar.handleFindNextShortcut());
  page.detach();
  return { fill, slowestLetter: Math.max(...letters), searchStep };
}

/** Time until the tree of a JSON object with that many members is painted. */
export async function openObject(count: number): Promise<number> {
  // 7919 is prime, so the names differ unless count is a multiple of it; equal names would merge
  // in fromEntries. For 1,000 members they begin id0, id919, id838.
  const members = Array.from({ length: count }, (_, index) => [`id${(index * 7919) % count}`, index]);
  const object = RemoteObject.fromLocalObject(Object.fromEntries(members));
  const duration = await untilPainted(() => {
    const section = new ObjectPropertiesSection(object, object.description);
    section.expand();
    document.body.append(section.element);
  });
  document.body.replaceChildren();
  return duration;
}

/** Time from the completions' arrival to the list beside the text. */
export async function complete(count: number): Promise<number> {
  const element = document.body.appendChild(document.createElement('div'));
  const completions = Array.from({ length: count }, (_, index) => `member${index}`);
  // Replaced when the prompt asks for completions. untilPainted gets whichever function stands
  // here after complete(), so the prompt must have asked by then, or an empty function is timed.
  let show = () => {};
  const prompt = new TextPrompt((_proxy, _range, _force, ready) => {
    show = () => ready(completions);
  });
  prompt.setSuggestBoxEnabled('generic-suggest');
  prompt.attachAndStartEditing(element);
  prompt.text = 'm';
  prompt.complete();
  const duration = await untilPainted(show);
  prompt.detach();
  element.remove();
  return duration;
}

/** Work now and in the next frame, without the wait between them. */
async function untilPainted(work: () => unknown): Promise<number> {
  const frame = timeNextFrame();
  const start = performance.now();
  work();
  // The left side is computed before the await, so the wait for the frame is not counted: 12 ms of
  // work and 5 ms in the frame give 17.
  return performance.now() - start + (await frame);
}
