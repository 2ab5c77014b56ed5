import { AskedOnce } from '../../foundation/asked-once.ts';
import { SourceMap } from './source-map.ts';

export type SourceMapCallback = (map: SourceMap | null) => void;

/** Source maps by their address. Each is fetched once, however many ask; a failure is not remembered. */
export class SourceMapCache {
  private readonly _maps = new Map<string, AskedOnce<SourceMap>>();

  /** `compiledURL` is that of the generated text. */
  get(mapURL: string, compiledURL: string, callback: SourceMapCallback): void {
    let map = this._maps.get(mapURL);
    if (!map) {
      map = new AskedOnce(reply =>
        SourceMap.load(mapURL, compiledURL, loaded => reply(null, loaded ?? undefined)),
      );
      this._maps.set(mapURL, map);
    }
    map.ask((_refusal, loaded) => callback(loaded ?? null));
  }

  /** The next to ask has the map fetched anew. */
  forget(mapURL: string): void {
    this._maps.delete(mapURL);
  }

  /** Those who wait get none. */
  clear(): void {
    const maps = [...this._maps.values()];
    this._maps.clear();
    for (const map of maps) map.forget('The page begins anew.');
  }
}
