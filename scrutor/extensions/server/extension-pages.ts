import { safely } from '../../foundation/safely.ts';
import type { ExtensionPort } from './extension-port.ts';

interface Extension {
  pages: number;
  farewells: Map<unknown, () => void>;
}

/** The pages that are there, by the origin of their extension. */
export class ExtensionPages {
  private readonly _extensions = new Map<string, Extension>();

  add(port: ExtensionPort): void {
    const { origin } = port.extension;
    const extension = this._extensions.get(origin) ?? { pages: 0, farewells: new Map() };
    this._extensions.set(origin, extension);
    extension.pages++;
    port.whenGone(() => {
      if (--extension.pages) return;
      this._extensions.delete(origin);
      for (const callback of extension.farewells.values()) safely(callback);
    });
  }

  /**
   * For what outlives a page of the extension, but not the last one. A callback takes the place of the one that was
   * given with the same key.
   */
  whenAllGone(origin: string, key: unknown, callback: () => void): void {
    this._extensions.get(origin)?.farewells.set(key, callback);
  }
}
