import type { ObjectHandle } from '../../runtime/objects/object-handle.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import type { StatusRecord } from '../messages.ts';
import { type EvaluateOptions, evaluate } from '../server/evaluate.ts';
import type { Subscriptions } from '../server/subscriptions.ts';
import { ExtensionNotifierView, type ExtensionPage, ExtensionView } from './extension-view.ts';
import { createValueSection } from './value-section.ts';

type ContentCallback = (error?: string) => void;

/** A frame has no height of its own. */
const defaultPageHeight = '150px';

/** A pane that shows a value or a page, whichever the extension has given it last. */
export class ExtensionSidebarPane extends SidebarPane {
  private _content: ExtensionNotifierView | ExtensionView | undefined;
  /** Contents are numbered as they are given: a slow evaluation must not replace what came after it. */
  private _lastGiven = 0;
  private _lastShown = 0;

  constructor(
    title: string,
    private readonly _id: string,
    private readonly _subscriptions: Subscriptions,
  ) {
    super(title);
    this.element.classList.add('extension-sidebar-pane');
    // A frame that leaves the document loads its page anew.
    this.setHideOnDetach();
  }

  setObject(object: unknown, title: string, callback: ContentCallback): void {
    this._createObjectPropertiesView();
    this._setObject(++this._lastGiven, RemoteObject.fromLocalObject(object), title, callback);
  }

  /** Shows what the expression gives, or throws. Returns as `evaluate` does. */
  setExpression(
    expression: string,
    title: string,
    evaluateOptions: EvaluateOptions | undefined,
    securityOrigin: string,
    callback: ContentCallback,
  ): StatusRecord | undefined {
    this._createObjectPropertiesView();
    const serial = ++this._lastGiven;
    return evaluate(expression, true, false, evaluateOptions, securityOrigin, (error, result) => {
      if (error) callback(error);
      else this._setObject(serial, RemoteObject.fromPayload(result), title, callback);
    });
  }

  setPage(page: ExtensionPage): void {
    this._lastShown = ++this._lastGiven;
    this._setContent(new ExtensionView(this._id, page, 'extension fill', this._subscriptions));
    if (!this.bodyElement.style.height) this.setHeight(defaultPageHeight);
  }

  /** Takes a CSS length. */
  setHeight(height: string): void {
    this.bodyElement.style.height = height;
  }

  private _createObjectPropertiesView(): void {
    if (this._content instanceof ExtensionNotifierView) return;
    this._setContent(new ExtensionNotifierView(this._id, this._subscriptions));
  }

  private _setContent(view: ExtensionNotifierView | ExtensionView): void {
    this._content?.detach(true);
    this._content = view;
    view.show(this.bodyElement);
  }

  private _setObject(serial: number, object: ObjectHandle, title: string, callback: ContentCallback): void {
    if (serial < this._lastShown) {
      callback('operation cancelled');
      return;
    }
    this._lastShown = serial;
    const section = createValueSection(object, title);
    section.headerElement.classList.toggle('hidden', !title);
    this._content!.element.replaceChildren(section.element);
    callback();
  }
}
