/*
 * Gives the snippets tree two context menus, one for its empty area and one for a row. Run and
 * Remove act at once on the snippet model or its project, while Rename and New go through
 * inherited request methods and are left to whoever listens. Run and Remove first check isSnippet,
 * so any other file passes through without effect.
 */
import { isSnippet } from '../../debugger/snippets/snippets-project-delegate.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { NavigatorView } from './navigator-view.ts';

/** The flat list of snippets, with menus of its own. */
export class SnippetsNavigatorView extends NavigatorView {
  constructor() {
    super();
    createChild(this.element, 'div', 'empty-view fill').textContent = UIString(
      'Right-click here to write a snippet.',
    );
  }

  override handleContextMenu(event: MouseEvent): void {
    const contextMenu = new ContextMenu(event);
    contextMenu.appendItem(UIString('New'), () => this._handleCreateSnippet());
    contextMenu.show();
  }

  override handleFileContextMenu(event: MouseEvent, uiSourceCode: UISourceCode): void {
    const contextMenu = new ContextMenu(event);
    contextMenu.appendItem(UIString('Run'), () => this._handleEvaluateSnippet(uiSourceCode));
    contextMenu.appendItem(UIString('Rename'), () => this.requestRename(uiSourceCode));
    contextMenu.appendItem(UIString('Remove'), () => this._handleRemoveSnippet(uiSourceCode));
    contextMenu.appendSeparator();
    contextMenu.appendItem(UIString('New'), () => this._handleCreateSnippet());
    contextMenu.show();
  }

  /**
   * Takes the same path as the menu's Remove, so deleting from the keyboard keeps the isSnippet
   * check as well.
   */
  override sourceDeleted(uiSourceCode: UISourceCode): void {
    this._handleRemoveSnippet(uiSourceCode);
  }

  private _handleEvaluateSnippet(uiSourceCode: UISourceCode): void {
    if (isSnippet(uiSourceCode)) Velsor.scriptSnippetModel.evaluateScriptSnippet(uiSourceCode);
  }

  /**
   * Deletes the file from its project and leaves the tree alone; the row goes when the workspace's
   * removal event reaches the navigator.
   */
  private _handleRemoveSnippet(uiSourceCode: UISourceCode): void {
    if (isSnippet(uiSourceCode)) uiSourceCode.project().deleteFile(uiSourceCode.path());
  }

  private _handleCreateSnippet(): void {
    this.requestCreation({ project: Velsor.scriptSnippetModel.project(), path: '' });
  }
}
