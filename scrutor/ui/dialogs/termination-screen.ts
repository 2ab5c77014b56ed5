import { createChild, createTextChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { HelpScreen } from './help-screen.ts';

/** The backend is gone. What was captured can still be read once the screen is closed. */
export class RemoteDebuggingTerminatedScreen extends HelpScreen {
  constructor(reason: string) {
    super(UIString('Detached from the target'));
    const message = createChild(this.contentElement, 'p', 'help-section');
    createTextChild(message, 'Remote debugging has been terminated with reason: ');
    createChild(message, 'span', 'error-message').textContent = reason;
    createChild(message, 'br');
    createTextChild(message, 'Please re-attach to the new target.');
  }
}

/** The browser did not let the page copy. */
export class ClipboardAccessDeniedScreen extends HelpScreen {
  constructor() {
    super(UIString('Nothing was copied'));
    // A page may copy for some seconds after a click or a key, and what has to be fetched may take longer.
    createChild(this.contentElement, 'p', 'help-section').textContent = navigator.userActivation.isActive
      ? UIString('The browser did not give access to the clipboard. Allow this page to copy, then try again.')
      : UIString('The text came too late: a browser lets a page copy only shortly after a click. Try again.');
  }
}
