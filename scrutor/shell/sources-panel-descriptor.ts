import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { isMac } from '../host/platform.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';
import { PanelDescriptor, type PanelPiece } from './panel-descriptor.ts';

export class SourcesPanelDescriptor extends PanelDescriptor {
  constructor(piece: PanelPiece) {
    super('sources', UIString('Sources'), piece);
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
    const keys = SourcesPanelDescriptor.ShortcutKeys;
    const section = Velsor.shortcutsScreen.section(UIString('Sources Panel'));
    section.addAlternateKeys(keys.PauseContinue, UIString('Pause/Continue'));
    section.addAlternateKeys(keys.StepOver, UIString('Step over'));
    section.addAlternateKeys(keys.StepInto, UIString('Step into'));
    section.addAlternateKeys(keys.StepIntoSelection, UIString('Step into selection'));
    section.addAlternateKeys(keys.StepOut, UIString('Step out'));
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
}
