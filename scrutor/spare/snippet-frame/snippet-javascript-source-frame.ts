/*
 * Adds a button and shortcuts to the script frame, both ending in one method that hands the
 * frame's file to the snippet model. The base class is set up first, because the shortcuts are
 * registered on it.
 */
import '../../sources/debugging/debugger-buttons.css';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { SourcesPanelDescriptor } from '../../shell/descriptors/sources-panel-descriptor.ts';
import {
  JavaScriptSourceFrame,
  type ScriptFrameDelegate,
} from '../../sources/editor/script/javascript-source-frame.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';

/** The frame of a snippet that runs it by itself, for a host that has no button and no key for that. */
export class SnippetJavaScriptSourceFrame extends JavaScriptSourceFrame {
  private readonly _runButton: StatusBarButton;

  constructor(scriptsPanel: ScriptFrameDelegate, uiSourceCode: UISourceCode) {
    super(scriptsPanel, uiSourceCode);
    const keys = SourcesPanelDescriptor.ShortcutKeys.RunSnippet;
    // Names only the first shortcut, although each one in the list is registered below; an empty
    // list would throw here.
    this._runButton = new StatusBarButton(UIString('Run snippet (%s).', keys[0].name), 'scripts-run-snippet');
    this._runButton.addEventListener('click', this._runSnippet, this);
    this.addShortcuts(keys, () => this._runSnippet());
  }

  override statusBarItems(): Element[] {
    return [this._runButton.element, ...super.statusBarItems()];
  }

  /**
   * The result is meant for the shortcut callback, which passes it on.
   */
  private _runSnippet(): boolean {
    Velsor.scriptSnippetModel.evaluateScriptSnippet(this._uiSourceCode);
    return true;
  }
}
