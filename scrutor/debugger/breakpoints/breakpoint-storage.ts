import type { Setting, StoredBreakpoint } from '../../foundation/settings/settings.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { Script } from '../script.ts';
import type { Breakpoint } from './breakpoint.ts';

/**
 * What the breakpoints of a file are stored under; empty for a file that will not be known again, such as that of a
 * snippet's past run. Lines of the pretty-printed text are other lines, so they have an id of their own.
 */
export function sourceFileIdOf(
  uiSourceCode: UISourceCode,
  isFormatted = uiSourceCode.showsFormattedText(),
): string {
  const { url } = uiSourceCode;
  if (!url || url.startsWith(Script.snippetSourceURLPrefix)) return '';
  return (isFormatted ? 'deobfuscated:' : '') + uiSourceCode.uri();
}

/** The user's breakpoints from one page load to the next. Every change writes them all. */
export class BreakpointStorage {
  private readonly _items = new Map<string, StoredBreakpoint>();
  private _isMuted = false;
  private _isSavedLater = false;

  constructor(private readonly _setting: Setting<StoredBreakpoint[]>) {
    for (const item of _setting.get().filter(isStoredBreakpoint)) {
      this._items.set(storageId(item.sourceFileId, item.lineNumber), item);
    }
  }

  /** Until `unmute`, changes are not stored. */
  mute(): void {
    this._isMuted = true;
  }

  unmute(): void {
    this._isMuted = false;
  }

  /** Stores the outcome alone: breakpoints that leave and return with it count as never changed. */
  saveOnceAfter(change: () => void): void {
    if (this._isSavedLater) {
      change();
      return;
    }
    this._isSavedLater = true;
    try {
      change();
    } finally {
      this._isSavedLater = false;
      this._save();
    }
  }

  /** Those of the file's present text, plain or pretty-printed. */
  breakpointItems(uiSourceCode: UISourceCode): StoredBreakpoint[] {
    const sourceFileId = sourceFileIdOf(uiSourceCode);
    return [...this._items.values()].filter(item => item.sourceFileId === sourceFileId);
  }

  _updateBreakpoint(breakpoint: Breakpoint): void {
    const { sourceFileId } = breakpoint;
    if (this._isMuted || !sourceFileId) return;
    const lineNumber = breakpoint.lineNumber();
    const item = {
      sourceFileId,
      lineNumber,
      condition: breakpoint.condition(),
      enabled: breakpoint.enabled(),
    };
    this._items.set(storageId(sourceFileId, lineNumber), item);
    this._save();
  }

  _removeBreakpoint(breakpoint: Breakpoint): void {
    if (this._isMuted) return;
    this._items.delete(storageId(breakpoint.sourceFileId, breakpoint.lineNumber()));
    this._save();
  }

  private _save(): void {
    if (!this._isSavedLater) this._setting.set([...this._items.values()]);
  }
}

function storageId(sourceFileId: string, lineNumber: number): string {
  return `${sourceFileId}:${lineNumber}`;
}

function isStoredBreakpoint(item: StoredBreakpoint | null): boolean {
  return (
    typeof item?.sourceFileId === 'string' &&
    Number.isSafeInteger(item.lineNumber) &&
    item.lineNumber >= 0 &&
    typeof item.condition === 'string' &&
    typeof item.enabled === 'boolean'
  );
}
