/*
 * Runs the flows view in a real panel against a page and a backend that the test controls. One
 * helper opens the drawer and answers the request for the collection; the tests then select nodes
 * or report CSS events, and read the outcome from the document.
 */
import { expect, test } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { openPanel, textsOf } from '../testing.ts';
import { CSSNamedFlowCollectionsView } from './css-named-flow-collections-view.ts';

function showFlows() {
  // The nesting matters: u is a region of "aside" and also lies inside a, which is content of
  // "story".
  const opened = openPanel('<a><u></u></a><b></b><i></i><p></p><q></q>');
  const { backend, page, panel } = opened;
  // Regions map a tag to its overset state. The selector "?" stands for an id that the page has
  // not handed out.
  const flow = (name: string, content: string[], regions: Record<string, string> = {}, overset = false) => ({
    documentNodeId: page.id(page.source),
    name,
    overset,
    content: content.map(selector => (selector === '?' ? 999 : page.id(selector))),
    regions: Object.entries(regions).map(([tag, regionOverset]) => ({ nodeId: page.id(tag), regionOverset })),
  });
  // Showing the view sends the request, so it has to come before the answer.
  new CSSNamedFlowCollectionsView(panel.treeOutline).showInDrawer();
  const namedFlows = [flow('story', ['a', 'b', 'i'], { p: 'fit' }), flow('aside', ['q'], { u: 'empty' })];
  backend.answer('CSS.getNamedFlowCollection', { namedFlows });
  return { ...opened, flow };
}

/**
 * Both the list item and the tab header carry the class, so an open flow shows up as its name
 * twice, and none as an empty list.
 */
const openFlow = () => textsOf('.css-named-flow-collections-view .selected');
const items = () => [...document.querySelectorAll('.named-flow-element')];

test('the selected node opens its flow, as a region before it does as content', () => {
  const { backend, select, flow } = showFlows();
  expect([textsOf('.named-flow-list li'), openFlow()]).toEqual([['story', 'aside'], []]);
  select('u');
  expect(openFlow()).toEqual(['aside', 'aside']);
  document.querySelector<HTMLElement>('.css-named-flow-collections-view .close-button-gray')!.click();
  expect(openFlow()).toEqual([]);

  // Made just to read the document id.
  const { documentNodeId } = flow('', []);
  backend.report('CSS.namedFlowRemoved', { documentNodeId, flowName: 'aside' });
  // Moves the selection off u, so that selecting it again is a change. Body belongs to neither
  // flow and opens nothing.
  select('body');
  select('u');
  expect(openFlow()).toEqual(['story', 'story']);
  backend.report('CSS.namedFlowRemoved', { documentNodeId, flowName: 'story' });
  expect([textsOf('.css-named-flow-collections-view .info'), items()]).toEqual([['No CSS Named Flows'], []]);
});

test('a changed flow keeps the items that stay, and those that go stop following the page', async () => {
  const { backend, page, select, flow } = showFlows();
  select('a');
  // Content comes first, in the order a, b, i, then the region p.
  const [a, b, , region] = items();
  const namedFlow = flow('story', ['i', '?', 'a'], { p: 'overset' }, true);
  backend.report('CSS.regionOversetChanged', { namedFlow });
  // The placeholder marks the unknown id, b is gone, and a has moved from first to third place,
  // with its old element as the next check shows.
  expect(textsOf('.named-flow-element')).toEqual(['<i></i>', '<node>', '<a>…</a>', '<p></p>']);
  expect([items()[2] === a, items()[3] === region]).toEqual([true, true]);
  expect([region.matches('.region-overset:not(.region-fit)'), region.parentElement!.title]).toEqual([
    true,
    'Region is overset.',
  ]);
  expect(textsOf('[title="Overflows."] .named-flow-overflow')).toEqual(['story']);

  // The change to b is made first. Once the one to a has appeared, b has had its chance too, so
  // its missing id is not merely a matter of waiting too briefly.
  for (const tag of ['b', 'a']) page.setAttribute(tag, 'id', 'x');
  await expect.poll(() => a.textContent).toContain('id=');
  expect(b.textContent).not.toContain('id=');
  Velsor.scrutorView.closeDrawer();
});
