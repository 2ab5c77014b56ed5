import { consume } from '../../foundation/page/events.ts';
import { isBeingEdited } from './editing.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from './keyboard-shortcut.ts';
import { undoStepOfKey } from './text-undo.ts';

/** Returns whether it dealt with the key. */
export type ShortcutHandler = (event: KeyboardEvent) => boolean;

/**
 * The keys of a panel or a view. With Ctrl they are never the browser's, which would save the window or open a page of
 * its own when there is nothing to do. What a text does with its keys is left to it.
 */
export class Shortcuts {
  private readonly _handlers = new Map<number, ShortcutHandler>();

  /** The handler takes the place of an earlier one. */
  add(keys: Pick<ShortcutDescriptor, 'key'>[], handler: ShortcutHandler): void {
    for (const { key } of keys) this._handlers.set(key, handler);
  }

  /** A key that was dealt with is consumed. Others may still have a use for the rest. */
  handle(event: KeyboardEvent): boolean {
    const isDone = this._handlers.get(KeyboardShortcut.makeKeyFromEvent(event))?.(event) ?? false;
    if (isDone) consume(event, true);
    else this.keepFromBrowser(event);
    return isDone;
  }

  /** For keys that rest. */
  keepFromBrowser(event: KeyboardEvent): void {
    const isOwn = this._handlers.has(KeyboardShortcut.makeKeyFromEvent(event));
    if (!isOwn || !KeyboardShortcut.eventHasCtrlOrMeta(event)) return;
    const isForText = undoStepOfKey(event) && isBeingEdited(event.target as Node);
    if (!isForText) event.preventDefault();
  }
}
