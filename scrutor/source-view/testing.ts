import type { ContentCallback, ContentProvider } from '../network/content-provider.ts';
import { resourceTypes } from '../network/resource-type.ts';
import { View } from '../ui/view/view.ts';
import type { TextEditorDelegate } from './editor/text-editor.ts';

/** A place of the given size in the page, for views that fill it. */
export function showRoot(width = 800, height = 400): View {
  const root = new View();
  root.markAsRoot();
  root.element.style.cssText = `position: absolute; width: ${width}px; height: ${height}px`;
  root.show(document.body);
  return root;
}

/** Answers when it is asked, with the text or the refusal of that moment; without either, never. */
export class TextProvider implements ContentProvider {
  requests = 0;
  refusal?: string;

  constructor(public text?: string) {}

  contentURL(): string {
    return 'https://shop.example/assets/app.js';
  }

  contentType() {
    return resourceTypes.Script;
  }

  requestContent(callback: ContentCallback): void {
    this.requests++;
    if (this.refusal) callback(null, this.refusal);
    else if (this.text !== undefined) callback(this.text);
  }

  searchInContent(): void {}
}

/** For editors whose reports do not matter. */
export const silentDelegate: TextEditorDelegate = {
  onTextChanged() {},
  selectionChanged() {},
  scrollChanged() {},
  editorFocused() {},
  populateLineGutterContextMenu() {},
  populateTextAreaContextMenu() {},
  createLink: () => document.createElement('a'),
};

export function nextFrame(): Promise<unknown> {
  return new Promise(requestAnimationFrame);
}
