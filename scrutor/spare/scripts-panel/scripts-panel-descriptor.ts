import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { loadFunctionDetails } from '../../runtime/objects/function-details.ts';
import type { RemoteObject } from '../../runtime/objects/remote-object.ts';
import {
  addDebuggerHelp,
  addressedFileOf,
  appendDefinitionItem,
  carriedFileOf,
  definitionOf,
  SourcesPanelDescriptor,
} from '../../shell/descriptors/sources-panel-descriptor.ts';
import { PanelDescriptor, type PanelPiece } from '../../shell/panel-descriptor.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import type { ContextMenu, ContextMenuProvider } from '../../ui/menu/context-menu.ts';
import { UISourceCode } from '../../workspace/ui-source-code.ts';
import type { ScriptsPanel } from './scripts-panel.ts';

/** Leads links and menus to the Scripts panel, and builds it only when there is something to show. */
export class ScriptsPanelDescriptor extends PanelDescriptor<ScriptsPanel> implements ContextMenuProvider {
  constructor(piece: PanelPiece<ScriptsPanel>) {
    super('scripts', UIString('Scripts'), piece);
  }

  /** Some of the keys of Sources; of the two that pause, F8 alone. */
  static get ShortcutKeys() {
    const keys = SourcesPanelDescriptor.ShortcutKeys;
    return {
      RunSnippet: keys.RunSnippet,
      PauseContinue: keys.PauseContinue.slice(0, 1),
      StepOver: keys.StepOver,
      StepInto: keys.StepInto,
      StepOut: keys.StepOut,
      EvaluateSelectionInConsole: keys.EvaluateSelectionInConsole,
      GoToMember: keys.GoToMember,
      ToggleBreakpoint: keys.ToggleBreakpoint,
      NextCallFrame: keys.NextCallFrame,
      PrevCallFrame: keys.PrevCallFrame,
      ToggleComment: keys.ToggleComment,
    };
  }

  override registerShortcuts(): void {
    addDebuggerHelp(ScriptsPanelDescriptor.ShortcutKeys);
  }

  override showAnchorLocation(anchor: ResourceLink): boolean {
    if (!attachFile(anchor)) return false;
    Velsor.scrutorView.showPanel('scripts', panel => panel.showAnchorLocation(anchor));
    return true;
  }

  appendApplicableItems(event: MouseEvent, contextMenu: ContextMenu, target: object): void {
    if (target instanceof UISourceCode && Velsor.panels?.has('scripts'))
      this.withPanel(panel => panel.appendApplicableItems(event, contextMenu, target));
    else appendDefinitionItem(contextMenu, target, showFunctionDefinition);
  }
}

/** Answers whether the link leads to a file, which it then carries. The one it came with counts only with a debugger. */
export function attachFile(anchor: ResourceLink): boolean {
  const file = (Velsor.debuggerModel.debuggerEnabled() && carriedFileOf(anchor)) || addressedFileOf(anchor);
  if (file) anchor.uiSourceCode = file;
  return Boolean(file);
}

/** Unless the backend refuses, the panel comes to the front: also for a function that lies in no file. */
export function showFunctionDefinition(object: RemoteObject): void {
  loadFunctionDetails(object, details => {
    if (!details) return;
    Velsor.scrutorView.showPanel('scripts', panel => {
      const location = definitionOf(details);
      if (location) panel.showUISourceCode(location.uiSourceCode, location.lineNumber, location.columnNumber);
    });
  });
}
