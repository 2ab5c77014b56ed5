import { remove } from '../foundation/lists.ts';
import type { CSSStyleSheetHeader } from './records/css-style-sheet-header.ts';

/** Sheets by their id and by their address. Several may share an address, in one frame or in many. */
export class StyleSheetRegistry {
  private readonly _byId = new Map<string, CSSStyleSheetHeader>();
  /** Address, then frame id. No entry is empty. */
  private readonly _byURL = new Map<string, Map<string, CSSStyleSheetHeader[]>>();

  add(header: CSSStyleSheetHeader): void {
    this._byId.set(header.id, header);
    const frames = this._byURL.get(header.resourceURL()) ?? new Map<string, CSSStyleSheetHeader[]>();
    this._byURL.set(header.resourceURL(), frames);
    const headers = frames.get(header.frameId) ?? [];
    frames.set(header.frameId, headers);
    headers.push(header);
  }

  /** Takes a header that is registered. */
  delete(header: CSSStyleSheetHeader): void {
    this._byId.delete(header.id);
    const frames = this._byURL.get(header.resourceURL())!;
    const headers = frames.get(header.frameId)!;
    remove(headers, header);
    if (!headers.length) frames.delete(header.frameId);
    if (!frames.size) this._byURL.delete(header.resourceURL());
  }

  clear(): void {
    this._byId.clear();
    this._byURL.clear();
  }

  forId(id: string): CSSStyleSheetHeader | undefined {
    return this._byId.get(id);
  }

  all(): CSSStyleSheetHeader[] {
    return [...this._byId.values()];
  }

  /** Frames and their sheets in the order of their coming. */
  byFrameForURL(url: string): ReadonlyMap<string, readonly CSSStyleSheetHeader[]> {
    return this._byURL.get(url) ?? new Map();
  }
}
