import type { ExtensionRequest } from './extension-request.ts';
import { ExtensionStatus, Refusal } from './extension-status.ts';

type Kind<Made> = abstract new (...values: never[]) => Made;

/**
 * The panels, buttons, panes, audit categories and audit runs of all extensions, in one space of ids. Each
 * belongs to an origin, and no other can reach or replace it.
 */
export class ClientObjects {
  private readonly _entries = new Map<string, { origin: string; object: object }>();

  has(id: string): boolean {
    return this._entries.has(id);
  }

  /** Takes the place of what the origin has under that id. An id of another origin refuses the request. */
  create<Made extends object>(id: string, origin: string, make: () => Made): Made {
    const owner = this._entries.get(id)?.origin ?? origin;
    if (owner !== origin) throw new Refusal(ExtensionStatus.E_EXISTS(id));
    const object = make();
    this._entries.set(id, { origin, object });
    return object;
  }

  /** As `create`, for as long as the page is there that asks for it. */
  createFor<Made extends object>({ origin, port }: ExtensionRequest, id: string, make: () => Made): Made {
    const object = this.create(id, origin, make);
    port.whenGone(() => {
      if (this._entries.get(id)?.object === object) this.remove(id);
    });
    return object;
  }

  /** Refuses the request unless the origin has an object of that kind under the id. */
  find<Made>(id: string, origin: string, kind: Kind<Made> | undefined): Made {
    const entry = this._entries.get(id);
    if (kind && entry?.origin === origin && entry.object instanceof kind) return entry.object;
    throw new Refusal(ExtensionStatus.E_NOTFOUND(id));
  }

  remove(id: string): void {
    this._entries.delete(id);
  }
}
