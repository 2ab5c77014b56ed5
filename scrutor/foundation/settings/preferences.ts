/** What the backend said it can do; start-up fills it in before any panel is made. */
export const Capabilities = {
  canInspectWorkers: false,
  canScreencast: false,
};

/** Sizes are in px. */
export const Preferences = {
  /** Takes the inspected address. */
  applicationTitle: '%s - Scrutor',
  /** Experiments are offered without being asked for in the page's address. */
  experimentsEnabled: false,
  /** An element whose only child is a shorter text takes one line in the DOM tree. */
  maxInlineTextChildLength: 100,
  /** Of the drawer and of what is left above it. */
  minConsoleHeight: 80,
  minElementsSidebarWidth: 180,
  minElementsSidebarHeight: 180,
  minScriptsSidebarWidth: 180,
};
