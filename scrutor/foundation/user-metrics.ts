/**
 * Gives the actions of the user a typed event on `notifications` and offers recording hooks that
 * do nothing. The names key a table of details, and from that table a union is derived that the
 * event carries as its data. A sender therefore has to match each action with its own details to
 * compile.
 */
declare module './velsor-object.ts' {
  interface Notifications {
    UserAction: UserAction;
  }
}

/**
 * `as const` keeps the values as literal types; as plain `string` they could not serve as keys of
 * `UserActionDetails`.
 */
export const UserActionNames = {
  ForcedElementState: 'forcedElementState',
  FileSaved: 'fileSaved',
  RevertRevision: 'revertRevision',
  ApplyOriginalContent: 'applyOriginalContent',
  TogglePrettyPrint: 'togglePrettyPrint',
  SetBreakpoint: 'setBreakpoint',
  OpenSourceLink: 'openSourceLink',
  NetworkSort: 'networkSort',
  NetworkRequestSelected: 'networkRequestSelected',
  NetworkRequestTabSelected: 'networkRequestTabSelected',
  HeapSnapshotFilterChanged: 'heapSnapshotFilterChanged',
} as const;

/**
 * An action without an entry here is not part of `UserAction`, even if it has a name above.
 */
interface UserActionDetails {
  [UserActionNames.ForcedElementState]: { selector: string; enabled: boolean; state: string };
  [UserActionNames.FileSaved]: { url: string };
  [UserActionNames.RevertRevision]: { url: string };
  [UserActionNames.ApplyOriginalContent]: { url: string };
  [UserActionNames.TogglePrettyPrint]: { enabled: boolean; url?: string };
  [UserActionNames.SetBreakpoint]: { url: string; line: number; enabled: boolean };
  [UserActionNames.OpenSourceLink]: { url: string; lineNumber?: number };
  [UserActionNames.NetworkSort]: { column: string; sortOrder: string };
  [UserActionNames.NetworkRequestSelected]: { url: string };
  [UserActionNames.NetworkRequestTabSelected]: { tab: string; url: string };
  [UserActionNames.HeapSnapshotFilterChanged]: { label: string };
}

/** What views announce on `notifications` about the user's doings: the action's name and its details. */
export type UserAction = {
  /**
   * Builds one object type per action, which the index below turns into a union. Testing `action`
   * for `'fileSaved'` thus narrows the rest to `{ url: string }`.
   */
  [Action in keyof UserActionDetails]: { action: Action } & UserActionDetails[Action];
}[keyof UserActionDetails];

/** Nothing is counted and nothing leaves the page: these are the places where a host could record. */
const unrecorded = { record(): void {} };

export const userMetrics = {
  /** The event type of a `UserAction`. */
  UserAction: 'UserAction',
  panelShown(_panelName: string): void {},
  WindowDocked: unrecorded,
  WindowUndocked: unrecorded,
  ScriptsBreakpointSet: unrecorded,
  ConsoleEvaluated: unrecorded,
  AuditsStarted: unrecorded,
  ProfilesCPUProfileTaken: unrecorded,
  ProfilesHeapProfileTaken: unrecorded,
  TimelineStarted: unrecorded,
} as const;
