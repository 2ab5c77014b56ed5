import { AskedOnce } from '../../foundation/asked-once.ts';
import { SourceMap } from './source-map.ts';

export type SourceMapCallback = (map: SourceMap | null) => void;

/**
 * Source maps by their address and that of the generated text: one that has replaced another while the page runs names its
 * map as before, and has a new one. Each is fetched once, however many ask; a failure is not remembered.
 */
export class SourceMapCache {
  private readonly _maps = new Map<string, AskedOnce<SourceMap>>();

  get(mapURL: string, compiledURL: string, callback: SourceMapCallback): void {
    const key = keyOf(mapURL, compiledURL);
    let map = this._maps.get(key);
    if (!map) {
      map = new AskedOnce(reply =>
        SourceMap.load(mapURL, compiledURL, loaded => reply(null, loaded ?? undefined)),
      );
      this._maps.set(key, map);
    }
    map.ask((_refusal, loaded) => callback(loaded ?? null));
  }

  /** The next to ask has the map fetched anew. */
  forget(mapURL: string, compiledURL: string): void {
    this._maps.delete(keyOf(mapURL, compiledURL));
  }

  /** Those who wait get none. */
  clear(): void {
    const maps = [...this._maps.values()];
    this._maps.clear();
    for (const map of maps) map.forget('The page begins anew.');
  }
}

/** The address of an inline map is the map itself. */
function keyOf(mapURL: string, compiledURL: string): string {
  return mapURL.startsWith('data:') ? mapURL : `${compiledURL} ${mapURL}`;
}
