/*
 * Builds titled rows about a record in two forms, a table for popovers and a block for the details
 * pane. In both classes a private `_appendRow` writes the title and returns the value's element,
 * which the public methods fill. Rows stand in the order of the calls, and the caller puts the
 * finished element into the page. Row titles are expected in the user's language already.
 */
import './content-helpers.css';
import { createChild, createElementWithClass } from '../../../foundation/page/elements.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { TimelineCallFrame } from '../../model/timeline-event.ts';

type PlainValue = string | number | boolean;

/** A table of two columns under a heading, for a popover. */
export class TimelinePopupContentHelper {
  readonly contentTable = createElementWithClass('table', 'timeline-popup-table');

  constructor(title: string) {
    const heading = createChild(
      this.contentTable.insertRow(),
      'td',
      'timeline-details timeline-details-title',
    );
    // Rows below have a cell for the title and one for the value.
    heading.colSpan = 2;
    heading.textContent = UIString('%s - Details', title);
  }

  appendTextRow(title: string, value: PlainValue): void {
    // Goes in as a text node, so markup in it shows as written, and `false` or 0 is still visible.
    this._appendRow(title, 'timeline-details timeline-details-row-data').append(String(value));
  }

  appendElementRow(title: string, content: Node | string = ''): void {
    this._appendRow(title, 'details').append(content);
  }

  private _appendRow(title: string, valueClasses: string): HTMLElement {
    const row = this.contentTable.insertRow();
    createChild(row, 'td', 'timeline-details timeline-details-row-title').textContent = title;
    return createChild(row, 'td', valueClasses);
  }
}

/** Rows of the form "title: value", for the details pane. */
export class TimelineDetailsContentHelper {
  readonly element = createElementWithClass('div', 'timeline-details-view-block');

  constructor(private readonly _monospaceValues: boolean) {}

  appendTextRow(title: string, value: PlainValue): void {
    this._appendRow(title, 'span', 'timeline-details-view-row-value').append(String(value));
  }

  appendElementRow(title: string, content: Node | string = ''): void {
    this._appendRow(title, 'span', 'timeline-details-view-row-details').append(content);
  }

  /**
   * One line for each frame, such as "draw @ " and its link. `linkify` must return a new node each
   * time, as a node used twice would move to the later line.
   */
  appendStackTrace(
    title: string,
    stackTrace: readonly TimelineCallFrame[],
    linkify: (callFrame: TimelineCallFrame) => Node,
  ): void {
    const block = this._appendRow(title, 'div', 'timeline-details-view-row-stack-trace monospace');
    for (const callFrame of stackTrace) {
      const name = callFrame.functionName || UIString('(anonymous function)');
      createChild(block, 'div').append(name, ' @ ', linkify(callFrame));
    }
  }

  /** Returns the empty element for the value. */
  private _appendRow(title: string, tagName: 'span' | 'div', valueClasses: string): HTMLElement {
    const row = createChild(this.element, 'div', 'timeline-details-view-row');
    createChild(row, 'span', 'timeline-details-view-row-title').textContent = UIString('%s: ', title);
    const value = createChild(row, tagName, valueClasses);
    // A stack trace has this class already, whatever the flag says.
    if (this._monospaceValues) value.classList.add('monospace');
    return value;
  }
}
