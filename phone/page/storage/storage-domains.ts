/*
 * Makes a fresh set of storage domains for one page, which registers their commands and passes
 * load stages on to them.
 */
import type { Domain } from '../domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { ApplicationCacheDomain } from './application-cache-domain.ts';
import { CookiesDomain } from './cookies-domain.ts';
import { FileSystemDomain } from './file-system-domain.ts';
import { IndexedDBDomain } from './indexed-db-domain.ts';
import { ItemsDomain } from './items-domain.ts';
import { SQLDomain } from './sql-domain.ts';

/** Everything that the page has stored. */
export function storageDomains(page: ShopPage): Domain[] {
  // The page adds them in this order. A command that two of them answered would make it throw.
  return [
    new ItemsDomain(page),
    new CookiesDomain(),
    new SQLDomain(page),
    new IndexedDBDomain(page),
    new ApplicationCacheDomain(),
    new FileSystemDomain(),
  ];
}
