import { expect, test, vi } from 'vitest';
import { startDOMModel, TestPage } from '../dom/testing.ts';
import { Velsor } from '../foundation/velsor.ts';
import { createSpansForNodeTitle } from '../objects/node-title.ts';
import { markBeingEdited } from '../ui/input/editing.ts';
import { DOMSyntaxHighlighter } from './dom-syntax-highlighter.ts';
import { buildImagePreviewContents } from './image-preview.ts';
import { linkifyNodeById } from './node-labels.ts';

/**
 * One text for each child element, with its class names behind; trim drops the blank where there
 * is no class.
 */
const partsOf = (element: Element) =>
  [...element.children].map(part => `${part.textContent} ${part.className}`.trim());

test('a link names its node, highlights it under the pointer and asks to reveal it', () => {
  const backend = startDOMModel();
  const page = new TestPage(backend, '<div id=main class="a  b a">');
  page.load();
  const link = linkifyNodeById(page.id('div')) as HTMLElement;
  // The repeated class "a" appears once. The tag name is "extra" here because the id already names
  // the node.
  expect([link.title, ...partsOf(link)]).toEqual(['div#main.a.b', 'div extra', '#main', '.a.b extra']);

  const revealed = vi.fn();
  Velsor.domAgent.addEventListener('InspectNodeRequested', ({ data }) => revealed(data));
  for (const type of ['mouseover', 'click', 'mouseout']) link.dispatchEvent(new MouseEvent(type));
  // The click came between these two commands and sent none of its own: it only raises the event
  // that is checked next.
  expect(backend.commands.slice(-2).map(({ method }) => method)).toEqual([
    'DOM.highlightNode',
    'DOM.hideHighlight',
  ]);
  expect(revealed.mock.calls).toEqual([[page.id('div')]]);
  expect(linkifyNodeById(999).textContent).toBe('<node>');
});

test.each([
  ['div#x.y.z', ['div', '#x', '.y.z']],
  ['span.c', ['span', '.c']],
  ['#.', ['#.']],
])('the title %s falls into %j', (title, parts) => {
  const container = document.createElement('div');
  createSpansForNodeTitle(container, title);
  expect([...container.childNodes].map(part => part.textContent)).toEqual(parts);
});

test('a preview tells both sizes of a scaled picture, and there is none without the picture', async () => {
  const backend = startDOMModel();
  const resources = ['a.svg', 'b.svg'].map(name => ({
    url: `http://h/${name}`,
    type: 'Image',
    mimeType: 'image/svg+xml',
  }));
  // The resource tree has to be there before the first preview, which looks its address up at once
  // and gives up if it is not found.
  backend.answer('Page.getResourceTree', { frameTree: { frame: { id: 'f', url: 'http://h/' }, resources } });
  const preview = (name: string, dimensions?: Parameters<typeof buildImagePreviewContents>[3]) =>
    new Promise(resolve =>
      buildImagePreviewContents(`http://h/${name}`, true, it => resolve(it?.textContent), dimensions),
    );
  // The given dimensions differ from the natural 4 × 2, so the second preview tells both sizes.
  // The last address is not among the resources and gets its answer without a request.
  const previews = [
    preview('a.svg'),
    preview('a.svg', { naturalWidth: 4, naturalHeight: 2, offsetWidth: 8, offsetHeight: 4 }),
    preview('b.svg'),
    preview('unknown.svg'),
  ];
  const content = btoa('<svg xmlns="http://www.w3.org/2000/svg" width="4" height="2"/>');
  backend.answer('Page.getResourceContent', { content, base64Encoded: true });
  backend.answer('Page.getResourceContent', 'No');
  expect(await Promise.all(previews)).toEqual([
    '4 × 2 pixels',
    '8 × 4 pixels (Natural: 4 × 2 pixels)',
    undefined,
    undefined,
  ]);
});

test('code is coloured once the grammars are there: not in a field, and only the beginning of a long text', async () => {
  const [script, edited, long] = ['\nvar a; /* b\n\nc */ 1', 'var a;', 'a = 1;'.repeat(5000)].map(text => {
    const element = document.createElement('span');
    element.textContent = text;
    new DOMSyntaxHighlighter('text/javascript', true).syntaxHighlightNode(element);
    return element;
  });
  // Marked after highlighting was asked for but before the grammars have come, so the mark has to
  // be noticed when the colouring is about to happen.
  markBeingEdited(edited, true);
  await expect.poll(() => long.childElementCount).toBeGreaterThan(0);
  markBeingEdited(edited, false);

  // Each BR is written as "|". The line break at the very start leaves none, and the empty line
  // inside the comment gives two in a row.
  const lines = [...script.childNodes].map(node => (node.nodeName === 'BR' ? '|' : node.textContent));
  expect(lines.join('')).toBe('var a; /* b||c */ 1');
  expect([...script.querySelectorAll('.cm-javascript-comment')].map(span => span.textContent)).toEqual([
    '/* b',
    'c */',
  ]);
  expect(edited.childElementCount).toBe(0);
  // The text is 6 × 5000 = 30,000 characters long. The last node holds 20,000 of them uncoloured,
  // so colouring stopped after 10,000, and no text was lost.
  expect([long.textContent.length, long.lastChild!.textContent!.length]).toEqual([30_000, 20_000]);
});
