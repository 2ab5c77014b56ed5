import { SourcesSearchScope } from '../../sources/search/sources-search-scope.ts';

/** The Scripts panel searches what Sources does. */
export class ScriptsSearchScope extends SourcesSearchScope {}
