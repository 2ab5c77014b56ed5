import { createChild, createTextChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { KeyboardShortcut } from '../input/keyboard-shortcut.ts';
import { createTextButton } from '../widgets/text-button.ts';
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

/** The browser did not let the page copy. It does so right after a click, and the button asks for one. */
export class ClipboardAccessDeniedScreen extends HelpScreen {
  constructor(text: string) {
    super(UIString('Nothing was copied yet'));
    createChild(this.contentElement, 'p', 'help-section').textContent = UIString(
      'A browser lets a page copy only right after a click, and the text came later. If this button does not help, allow the page to copy.',
    );
    const button = createTextButton(UIString('Copy'), () => {
      this.hide();
      ScrutorFrontendHost.copyText(text);
    });
    this.contentElement.append(button);
    this.setDefaultFocusedElement(button);
  }

  /** Enter and Space press the button. */
  override isClosingKey(keyCode: number): boolean {
    return keyCode === KeyboardShortcut.Keys.Esc.code;
  }
}
