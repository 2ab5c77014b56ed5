/*
 * Stands in for the Sources panel until that is needed, so that help texts, global keys, links and
 * menu items work without it. Requests are first checked here, against the workspace or the
 * debugger's answer, and then passed to the panel in a callback that runs once it is there.
 * ShortcutKeys is the one table of key combinations, read both by the help and by the key handler.
 * Velsor.scrutorView has to exist before an instance is made, because the constructor registers
 * the search view with it.
 */
import { DebuggerLocation } from '../debugger/debugger-location.ts';
import { consume } from '../foundation/page/events.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { isMac, menuTitle } from '../host/platform.ts';
import { loadFunctionDetails } from '../runtime/function-details.ts';
import { RemoteObject } from '../runtime/remote-object.ts';
import type { SourcesPanel } from '../sources/sources-panel.ts';
import { KeyboardShortcut, type ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';
import type { ResourceLink } from '../ui/link/links.ts';
import type { ContextMenu, ContextMenuProvider } from '../ui/menu/context-menu.ts';
import { UISourceCode } from '../workspace/ui-source-code.ts';
import { PanelDescriptor, type PanelPiece } from './panel-descriptor.ts';

/** Leads links, menus and keys to the Sources panel, and builds it only when there is something to show. */
export class SourcesPanelDescriptor extends PanelDescriptor<SourcesPanel> implements ContextMenuProvider {
  constructor(piece: PanelPiece<SourcesPanel>) {
    super('sources', UIString('Sources'), piece);
    const { scrutorView } = Velsor;
    // The search controller may not exist until the panel has been loaded, so it is read inside
    // the callback. The failed callback is passed on for the case that the panel does not arrive.
    scrutorView.registerViewInDrawer('search', UIString('Search'), (arrived, failed) =>
      scrutorView.withPanel('sources', () => arrived(Velsor.advancedSearchController.createView()), failed),
    );
  }

  /** For the help and for those who bind the keys. */
  static get ShortcutKeys() {
    // Each read builds new descriptors, so two of them have to be compared by their key and not by
    // identity.
    const { makeDescriptor: key, Keys, Modifiers } = KeyboardShortcut;
    const { Alt, Ctrl, CtrlOrMeta, Meta, Shift } = Modifiers;
    // Each entry is an array, also with a single combination, so that callers can treat them
    // alike. Modifiers are joined with a bitwise or.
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
    // Describes the keys for the help and binds none of them. RunSnippet, GoToSource and
    // SearchAllSources get no line here.
    const keys = SourcesPanelDescriptor.ShortcutKeys;
    const section = Velsor.shortcutsScreen.section(UIString('Sources Panel'));
    section.addAlternateKeys(keys.PauseContinue, UIString('Pause/Continue'));
    section.addAlternateKeys(keys.StepOver, UIString('Step over'));
    section.addAlternateKeys(keys.StepInto, UIString('Step into'));
    section.addAlternateKeys(keys.StepIntoSelection, UIString('Step into selection'));
    section.addAlternateKeys(keys.StepOut, UIString('Step out'));
    // Each array holds one key, so the line reads next, "/", previous, in the order that its text
    // names them.
    section.addRelatedKeys(
      [...keys.NextCallFrame, ...keys.PrevCallFrame],
      UIString('Next/previous call frame'),
    );
    section.addAlternateKeys(keys.EvaluateSelectionInConsole, UIString('Evaluate selection in console'));
    section.addAlternateKeys(keys.AddSelectionToWatch, UIString('Add selection to watch'));
    section.addAlternateKeys(keys.GoToMember, UIString('Go to member'));
    section.addAlternateKeys(keys.ToggleBreakpoint, UIString('Toggle breakpoint'));
    section.addAlternateKeys(keys.ToggleComment, UIString('Toggle comment'));
    section.addAlternateKeys(keys.IncreaseCSSUnitByOne, UIString('Increment CSS unit by 1'));
    section.addAlternateKeys(keys.DecreaseCSSUnitByOne, UIString('Decrement CSS unit by 1'));
    section.addAlternateKeys(keys.IncreaseCSSUnitByTen, UIString('Increment CSS unit by 10'));
    section.addAlternateKeys(keys.DecreaseCSSUnitByTen, UIString('Decrement CSS unit by 10'));
  }

  /** Opening a file by name and searching all of them. Under a dialog the keys rest, and are kept from the browser. */
  static handleShortcut(event: KeyboardEvent): void {
    const { scrutorView, advancedSearchController } = Velsor;
    const { GoToSource, SearchAllSources } = SourcesPanelDescriptor.ShortcutKeys;
    // Carries the modifiers as well as the key, so O with Shift does not match the entry for O
    // without it.
    const pressed = KeyboardShortcut.makeKeyFromEvent(event);
    const isPressed = ({ key }: ShortcutDescriptor) => key === pressed;
    // Other keys leave here untouched, for the handlers that come after.
    if (![...GoToSource, ...SearchAllSources].some(isPressed)) return;
    // Has to come before the test for a cover. The other way round, Ctrl+P under a dialog would
    // reach the browser.
    consume(event, true);
    if (scrutorView.isCovered()) return;
    // Go to source needs the panel. A search goes straight to its controller if there is one;
    // otherwise the panel is shown first, and the controller is read again from Velsor, since the
    // one taken above was still missing.
    if (GoToSource.some(isPressed)) scrutorView.showPanel('sources', panel => panel.showGoToSourceDialog());
    else if (advancedSearchController) advancedSearchController.handleShortcut(event);
    else scrutorView.showPanel('sources', () => Velsor.advancedSearchController.show());
  }

  /** Shows nothing when the backend does not say where the function is. Calls back when it has answered. */
  static showFunctionDefinition(object: RemoteObject, callback?: () => void): void {
    loadFunctionDetails(object, details => {
      // Runs before the checks, so the caller hears of an answer even when it holds no location
      // and nothing will be shown.
      callback?.();
      if (!details?.location) return;
      const location = Velsor.debuggerModel.rawLocationToUILocation(
        DebuggerLocation.fromPayload(details.location),
      );
      // The raw location may have no counterpart in the workspace; then the panel is not asked
      // for.
      if (location) Velsor.scrutorView.withPanel('sources', panel => panel.showUILocation(location, true));
    });
  }

  /** The panel decides whether it shows the place itself or in the drawer. */
  override showAnchorLocation(anchor: ResourceLink): boolean {
    const file = fileOf(anchor);
    // False tells the caller that this panel does not take the link, because the workspace has no
    // file for it.
    if (!file) return false;
    const { lineNumber, columnNumber } = anchor;
    Velsor.scrutorView.withPanel('sources', panel => panel.showUISourceCode(file, lineNumber, columnNumber));
    // Returned as soon as the file is known, without waiting for the panel, which may show it
    // later.
    return true;
  }

  appendApplicableItems(event: MouseEvent, contextMenu: ContextMenu, target: object): void {
    // A file's items come from the panel itself, so they are added only if it is there already. A
    // menu about to open is no reason to load it, and Velsor.panels may not be set yet.
    if (target instanceof UISourceCode && Velsor.panels?.has('sources')) {
      this.withPanel(panel => panel.appendApplicableItems(event, contextMenu, target));
    } else if (target instanceof RemoteObject && target.type === 'function') {
      // A function's item needs no panel while the menu is built; the location is loaded when the
      // item is chosen.
      contextMenu.appendItem(menuTitle('Show Function Definition', 'Show function definition'), () =>
        SourcesPanelDescriptor.showFunctionDefinition(target),
      );
    }
  }
}

/** A link may outlive the file that it carries: its address then leads to the one that has come in its place. */
function fileOf(anchor: ResourceLink): UISourceCode | null {
  const { workspace } = Velsor;
  const [file, href] = [anchor.uiSourceCode, anchor.getAttribute('href')];
  // The workspace is asked for the file at the same project and path. If it returns another
  // object, or none, the link's file has been replaced or removed, and the address decides.
  if (file && file === workspace.uiSourceCode(file.project().id(), file.path())) return file;
  // Null when the link has no address; showAnchorLocation then declines it.
  return href ? workspace.uiSourceCodeForURL(href) : null;
}
