import { SourceMap } from './source-map.ts';

export type SourceMapCallback = (map: SourceMap | null) => void;

/** Source maps by their address. Each is fetched once, however many ask; a failure is not remembered. */
export class SourceMapCache {
  private readonly _loaded = new Map<string, SourceMap>();
  /** While the map is on its way. */
  private readonly _waiting = new Map<string, SourceMapCallback[]>();

  /** `compiledURL` is that of the generated text. */
  get(mapURL: string, compiledURL: string, callback: SourceMapCallback): void {
    const loaded = this._loaded.get(mapURL);
    const waiting = this._waiting.get(mapURL);
    if (loaded) callback(loaded);
    else if (waiting) waiting.push(callback);
    else this._load(mapURL, compiledURL, [callback]);
  }

  /** The next to ask has the map fetched anew. */
  forget(mapURL: string): void {
    this._loaded.delete(mapURL);
  }

  /** Those who wait get no answer. */
  clear(): void {
    this._loaded.clear();
    this._waiting.clear();
  }

  private _load(mapURL: string, compiledURL: string, waiting: SourceMapCallback[]): void {
    this._waiting.set(mapURL, waiting);
    SourceMap.load(mapURL, compiledURL, map => {
      if (this._waiting.get(mapURL) !== waiting) return;
      this._waiting.delete(mapURL);
      if (map) this._loaded.set(mapURL, map);
      for (const callback of waiting) callback(map);
    });
  }
}
