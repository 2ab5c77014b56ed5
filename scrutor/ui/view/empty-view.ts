import './empty-view.css';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isBinaryNotice } from '../../network/body/body-text.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { View } from './view.ts';

/** For a panel that lives on the inspected page. True as well while one is on its way. */
export const noPageText = UIString('No page has arrived.');

/** For lists of the proxy's traffic. */
export const noTrafficText = UIString('Traffic through the proxy appears here.');

/** For lists that the backend fills on demand. */
export const recordText = UIString('The record button above fills this list.');

export const closedText = UIString('The connection is closed.');

/** What an empty panel says of something that is yet to come: once nothing can come any more, only that. */
export function awaitedText(text: string): string {
  return ScrutorBackend.isConnectionClosed ? closedText : text;
}

/** For a list of which a filter or a search leaves nothing. */
export function nothingFoundText(hiddenCount = 0): string {
  return hiddenCount
    ? UIString('Nothing found. Hidden by the filters: %d', hiddenCount)
    : UIString('Nothing found.');
}

/** Has an empty panel write its text: now, when a page arrives, and when the connection closes. */
export function keepEmptyText(write: () => void): void {
  write();
  Velsor.resourceTreeModel.addEventListener('MainFrameCreatedOrNavigated', write);
  ScrutorBackend.whenClosed(write);
}

/** Says over the parent, which is positioned, that there is nothing to see. Without a text it is not there. */
export function createEmptyNote(parent: Element, text = ''): HTMLElement {
  const note = createChild(parent, 'div', 'empty-note empty-view fill');
  note.textContent = text;
  return note;
}

/** Says that there is nothing to show. Line breaks and blanks of the message are kept. */
export class EmptyView extends View {
  constructor(text: string) {
    super();
    this.element.classList.add('empty-view', 'fill');
    this.text = text;
  }

  get text(): string {
    return this.element.textContent;
  }

  set text(text: string) {
    this.element.textContent = text;
  }
}

/** Lies over the place of content that has yet to come. Clicks and keys go to what is below. */
export function awaitedView(text = UIString('The content is still on its way.')): EmptyView {
  const view = new EmptyView(text);
  view.element.classList.add('awaited-view');
  return view;
}

/** Stands in for content that was refused, or is no text. Who shows it asks again at the next look. */
export function refusalView(reason: string): EmptyView {
  if (isBinaryNotice(reason)) return new EmptyView(reason);
  return new EmptyView(UIString('The content could not be loaded: %s', reason));
}
