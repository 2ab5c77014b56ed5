/** Runs a step whose failure must not stop what comes after it. The browser reports the error as uncaught. */
export function safely(step: () => void): void {
  try {
    step();
  } catch (error) {
    reportError(error);
  }
}
