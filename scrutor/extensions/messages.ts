/**
 * What passes between the front-end and the page of an extension. Both ends are built from this file.
 *
 * The page posts "registerExtension" with a port to its parent window. On that port it then sends requests,
 * `{ command, requestId?, ...fields }`, and receives the messages below. Its last word is `pageHasGone`.
 */

/** Nothing else tells the front-end that a page is reloaded, left or removed. */
export const pageHasGone = 'unregisterExtension';

/** Only to a request that has a `requestId`, and at most once. */
export interface Reply {
  command: 'callback';
  requestId: number;
  result: unknown;
}

export interface Notification {
  command: `notify-${string}`;
  arguments: unknown[];
}

/** Needs no subscription: it goes to the page that has offered to open links. */
export interface OpenResourceMessage {
  command: typeof Events.OpenResource;
  resource: ResourceRecord;
  /** From 1. */
  lineNumber?: number;
}

export type ServerMessage = Reply | Notification | OpenResourceMessage;

/** The answer to most requests, and to all that fail. */
export interface StatusRecord {
  code: string;
  /** A format; `details` has what goes in the place of each "%s". */
  description: string;
  details: unknown[];
  isError?: true;
}

export interface ResourceRecord {
  url: string;
  /** The name of its resource type. */
  type: string;
}

export interface ContentRecord {
  encoding: '' | 'base64';
  content: string | null;
}

export interface EvaluationResult {
  /** Of an exception, its description. */
  value: unknown;
  isException?: true;
}

export const Commands = symbolsOf([
  'Subscribe',
  'Unsubscribe',
  'CreatePanel',
  'ShowPanel',
  'CreateStatusBarButton',
  'UpdateButton',
  'CreateSidebarPane',
  'SetSidebarHeight',
  'SetSidebarContent',
  'SetSidebarPage',
  'EvaluateOnInspectedPage',
  'Reload',
  'AddRequestHeaders',
  'ApplyStyleSheet',
  'ForwardKeyboardEvent',
  'OpenResource',
  'SetOpenResourceHandler',
  'GetConsoleMessages',
  'AddConsoleMessage',
  'GetHAR',
  'GetRequestContent',
  'GetPageResources',
  'GetResourceContent',
  'SetResourceContent',
  'AddAuditCategory',
  'AddAuditResult',
  'UpdateAuditProgress',
  'StopAuditCategoryRun',
]);

/** The topics of notifications. One that ends in "-" is followed by an id, or by the name of a panel. */
export const Events = {
  ConsoleMessageAdded: 'consoleMessageAdded',
  NetworkRequestFinished: 'networkRequestFinished',
  ResourceAdded: 'resourceAdded',
  ResourceContentCommitted: 'resourceContentCommitted',
  TimelineEventRecorded: 'timelineEventRecorded',
  InspectedURLChanged: 'inspectedURLChanged',
  PanelObjectSelected: 'panelObjectSelected-',
  PanelSearch: 'panelSearch-',
  ViewShown: 'viewShown-',
  ViewHidden: 'viewHidden-',
  ButtonClicked: 'buttonClicked-',
  AuditStarted: 'audit-started-',
  /** No topic, but the command of a message of its own. */
  OpenResource: 'open-resource',
} as const;

export const SearchAction = symbolsOf([
  'CancelSearch',
  'PerformSearch',
  'NextSearchResult',
  'PreviousSearchResult',
]);

/** The values are levels of the console as well. */
export const ConsoleSeverity = symbolsOf(['Log', 'Warning', 'Error', 'Debug']);

/** The values are the severities of the audits' rules as well. */
export const AuditSeverity = symbolsOf(['Info', 'Warning', 'Severe']);

export type Command = (typeof Commands)[keyof typeof Commands];
export type SearchAction = (typeof SearchAction)[keyof typeof SearchAction];
export type ConsoleSeverity = (typeof ConsoleSeverity)[keyof typeof ConsoleSeverity];

/** Whether the key could be a shortcut of the front-end. What the user types into a page stays there. */
export function isForwardedKey(
  keyIdentifier: string,
  { ctrlKey, altKey, metaKey }: Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'metaKey'>,
): boolean {
  return ctrlKey || altKey || metaKey || /^F\d+$/.test(keyIdentifier) || keyIdentifier === 'U+001B';
}

/** Each name stands for itself with a small first letter. */
function symbolsOf<const Name extends string>(names: Name[]) {
  const entries = names.map(name => [name, name[0].toLowerCase() + name.slice(1)]);
  return Object.fromEntries(entries) as { readonly [Member in Name]: Uncapitalize<Member> };
}
