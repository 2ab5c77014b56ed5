import { DebuggerLocation } from '../../debugger/debugger-location.ts';
import { consume } from '../../foundation/page/events.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isMac, menuTitle } from '../../host/platform.ts';
import { type FunctionDetails, loadFunctionDetails } from '../../runtime/objects/function-details.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import type { SourcesPanel } from '../../sources/sources-panel.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../../ui/input/keyboard-shortcut.ts';
import { keepKeysForNextField } from '../../ui/input/type-ahead.ts';
import type { ResourceLink } from '../../ui/link/links.ts';
import type { ContextMenu, ContextMenuProvider } from '../../ui/menu/context-menu.ts';
import type { UILocation } from '../../workspace/locations.ts';
import { UISourceCode } from '../../workspace/ui-source-code.ts';
import { PanelDescriptor, type PanelPiece } from '../panel-descriptor.ts';

/** Leads links, menus and keys to the Sources panel, and builds it only when there is something to show. */
export class SourcesPanelDescriptor extends PanelDescriptor<SourcesPanel> implements ContextMenuProvider {
  constructor(piece: PanelPiece<SourcesPanel>) {
    super('sources', UIString('Sources'), piece);
    const { scrutorView } = Velsor;
    scrutorView.registerViewInDrawer('search', UIString('Search'), (arrived, failed) =>
      scrutorView.withPanel('sources', () => arrived(Velsor.advancedSearchController.createView()), failed),
    );
  }

  /** For the help and for those who bind the keys. */
  static get ShortcutKeys() {
    const { makeDescriptor: key, Keys, Modifiers } = KeyboardShortcut;
    const { Alt, Ctrl, CtrlOrMeta, Meta, Shift } = Modifiers;
    return {
      IncreaseCSSUnitByOne: [key(Keys.Up, Alt)],
      DecreaseCSSUnitByOne: [key(Keys.Down, Alt)],
      IncreaseCSSUnitByTen: [key(Keys.PageUp, Alt)],
      DecreaseCSSUnitByTen: [key(Keys.PageDown, Alt)],
      RunSnippet: [key(Keys.Enter, CtrlOrMeta)],
      PauseContinue: [key(Keys.F8), key(Keys.Backslash, CtrlOrMeta)],
      StepOver: [key(Keys.F10), key(Keys.SingleQuote, CtrlOrMeta)],
      StepInto: [key(Keys.F11), key(Keys.Semicolon, CtrlOrMeta)],
      StepIntoSelection: [key(Keys.F11, CtrlOrMeta), key(Keys.F11, CtrlOrMeta | Shift)],
      StepOut: [key(Keys.F11, Shift), key(Keys.Semicolon, CtrlOrMeta | Shift)],
      EvaluateSelectionInConsole: [key('e', Ctrl | Shift)],
      AddSelectionToWatch: [key('a', Ctrl | Shift)],
      GoToMember: [key('o', CtrlOrMeta | Shift)],
      ToggleBreakpoint: [key('b', CtrlOrMeta)],
      NextCallFrame: [key(Keys.Period, Ctrl)],
      PrevCallFrame: [key(Keys.Comma, Ctrl)],
      ToggleComment: [key(Keys.Slash, CtrlOrMeta)],
      // These two work in every panel.
      GoToSource: [key('o', CtrlOrMeta), key('p', CtrlOrMeta)],
      SearchAllSources: [key('f', isMac() ? Meta | Alt : Ctrl | Shift)],
    };
  }

  override registerShortcuts(): void {
    addDebuggerHelp(SourcesPanelDescriptor.ShortcutKeys);
  }

  /** Opening a file by name and searching all of them. Under a dialog the keys rest, and are kept from the browser. */
  static handleShortcut(event: KeyboardEvent): void {
    const { scrutorView, advancedSearchController } = Velsor;
    const { GoToSource, SearchAllSources } = SourcesPanelDescriptor.ShortcutKeys;
    const pressed = KeyboardShortcut.makeKeyFromEvent(event);
    const isPressed = ({ key }: ShortcutDescriptor) => key === pressed;
    if (![...GoToSource, ...SearchAllSources].some(isPressed)) return;
    consume(event, true);
    if (scrutorView.isCovered()) return;
    if (GoToSource.some(isPressed)) openField(panel => panel.showGoToSourceDialog());
    else if (advancedSearchController) advancedSearchController.handleShortcut(event);
    else openField(() => Velsor.advancedSearchController.show());
  }

  /** Shows nothing when the backend does not say where the function is. Calls back when it has answered. */
  static showFunctionDefinition(object: RemoteObject, callback?: () => void): void {
    loadFunctionDetails(object, details => {
      callback?.();
      const location = details && definitionOf(details);
      if (location) Velsor.scrutorView.withPanel('sources', panel => panel.showUILocation(location, true));
    });
  }

  /** The panel decides whether it shows the place itself or in the drawer. */
  override showAnchorLocation(anchor: ResourceLink): boolean {
    const file = fileOf(anchor);
    if (!file) return false;
    const { lineNumber, columnNumber } = anchor;
    Velsor.scrutorView.withPanel('sources', panel => panel.showUISourceCode(file, lineNumber, columnNumber));
    return true;
  }

  appendApplicableItems(event: MouseEvent, contextMenu: ContextMenu, target: object): void {
    if (target instanceof UISourceCode && Velsor.panels?.has('sources')) {
      this.withPanel(panel => panel.appendApplicableItems(event, contextMenu, target));
    } else {
      appendDefinitionItem(contextMenu, target, SourcesPanelDescriptor.showFunctionDefinition);
    }
  }
}

/** What is typed from now on is meant for the field, also while the panel's code is on its way. */
function openField(open: (panel: SourcesPanel) => void): void {
  const typeKeptKeys = keepKeysForNextField();
  const openAndType = (panel: SourcesPanel) => {
    open(panel);
    typeKeptKeys();
  };
  Velsor.scrutorView.showPanelBelow('sources', openAndType, typeKeptKeys);
}

/** Lists those of the keys that the table has. */
export function addDebuggerHelp(keys: Partial<typeof SourcesPanelDescriptor.ShortcutKeys>): void {
  const section = Velsor.shortcutsScreen.section(UIString('Sources Panel'));
  const add = (alternatives: ShortcutDescriptor[] | undefined, description: string) => {
    if (alternatives) section.addAlternateKeys(alternatives, description);
  };
  const { NextCallFrame = [], PrevCallFrame = [] } = keys;
  add(keys.PauseContinue, UIString('Pause/Continue'));
  add(keys.StepOver, UIString('Step over'));
  add(keys.StepInto, UIString('Step into'));
  add(keys.StepIntoSelection, UIString('Step into selection'));
  add(keys.StepOut, UIString('Step out'));
  section.addRelatedKeys([...NextCallFrame, ...PrevCallFrame], UIString('Next/previous call frame'));
  add(keys.EvaluateSelectionInConsole, UIString('Evaluate selection in console'));
  add(keys.AddSelectionToWatch, UIString('Add selection to watch'));
  add(keys.GoToMember, UIString('Go to member'));
  add(keys.ToggleBreakpoint, UIString('Toggle breakpoint'));
  add(keys.ToggleComment, UIString('Toggle comment'));
  add(keys.IncreaseCSSUnitByOne, UIString('Increment CSS unit by 1'));
  add(keys.DecreaseCSSUnitByOne, UIString('Decrement CSS unit by 1'));
  add(keys.IncreaseCSSUnitByTen, UIString('Increment CSS unit by 10'));
  add(keys.DecreaseCSSUnitByTen, UIString('Decrement CSS unit by 10'));
}

/** Adds nothing unless the target is a function. */
export function appendDefinitionItem(
  menu: ContextMenu,
  target: object,
  show: (object: RemoteObject) => void,
): void {
  if (target instanceof RemoteObject && target.type === 'function')
    menu.appendItem(menuTitle('Show Function Definition', 'Show function definition'), () => show(target));
}

export function definitionOf({ location }: FunctionDetails): UILocation | null {
  return location
    ? Velsor.debuggerModel.rawLocationToUILocation(DebuggerLocation.fromPayload(location))
    : null;
}

/** A link may outlive the file that it carries: its address then leads to the one that has come in its place. */
function fileOf(anchor: ResourceLink): UISourceCode | null {
  return carriedFileOf(anchor) ?? addressedFileOf(anchor);
}

/** None once it has left the workspace. */
export function carriedFileOf({ uiSourceCode: file }: ResourceLink): UISourceCode | null {
  return file && file === Velsor.workspace.uiSourceCode(file.project().id(), file.path()) ? file : null;
}

export function addressedFileOf(anchor: ResourceLink): UISourceCode | null {
  const href = anchor.getAttribute('href');
  return href ? Velsor.workspace.uiSourceCodeForURL(href) : null;
}
