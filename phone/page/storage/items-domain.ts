/*
 * Keeps key-value items for each origin, in one set of maps for local storage and another for
 * session storage. Commands reach the right map through #itemsOf, and a write that changes
 * something is reported to the window from within the handler, before the reply is returned.
 */
import { type Commands, type Domain, refuse } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { reviewsOrigin, shopOrigin } from './origins.ts';

interface StorageId {
  securityOrigin?: string;
  isLocalStorage?: boolean;
}

type Items = Map<string, string>;

const cart = { currency: 'EUR', lines: [1041, 1044].map(product => ({ product, count: 1 })) };

/** Local and session storage. Both outlast a reload. */
export class ItemsDomain implements Domain {
  readonly #local = byOrigin({
    [shopOrigin]: {
      cart: JSON.stringify(cart, null, 2),
      consent: 'necessary,statistics',
      currency: 'EUR',
      language: 'en-GB',
      'last-seen': '1041,1044',
      'search-history': '["tote","weekender olive","gift"]',
      theme: 'light',
    },
    [reviewsOrigin]: { helpful: '[311,318]' },
  });
  readonly #session = byOrigin({
    [shopOrigin]: { 'checkout-step': '1', 'scroll:/en/': '640', tab: 'c41e07' },
    [reviewsOrigin]: {},
  });

  readonly commands: Commands = {
    'DOMStorage.getDOMStorageItems': ({ storageId }) => ({ entries: [...this.#itemsOf(storageId)] }),
    'DOMStorage.setDOMStorageItem': ({ storageId, key, value: newValue }) => {
      // Writing the value that is already there reports nothing. An empty text counts as an old
      // value, so replacing one is an update, not an addition.
      const items = this.#itemsOf(storageId);
      const oldValue = items.get(key);
      if (oldValue === newValue) return;
      items.set(key, newValue);
      const event = oldValue === undefined ? 'domStorageItemAdded' : 'domStorageItemUpdated';
      this.page.send(`DOMStorage.${event}`, { storageId, key, oldValue, newValue });
    },
    'DOMStorage.removeDOMStorageItem': ({ storageId, key }) => {
      // Map.delete tells whether the key was there; removing an absent key is answered without an
      // event.
      if (this.#itemsOf(storageId).delete(key))
        this.page.send('DOMStorage.domStorageItemRemoved', { storageId, key });
    },
  };

  constructor(private readonly page: ShopPage) {}

  #itemsOf({ securityOrigin = '', isLocalStorage }: StorageId): Items {
    // An origin without items still has a map, as the reviews have for their session, so that it
    // is answered with an empty list and not refused.
    return (
      (isLocalStorage ? this.#local : this.#session).get(securityOrigin) ?? refuse('No frame has this origin')
    );
  }
}

function byOrigin(storages: Record<string, Record<string, string>>): Map<string, Items> {
  return new Map(Object.entries(storages).map(([origin, items]) => [origin, new Map(Object.entries(items))]));
}
