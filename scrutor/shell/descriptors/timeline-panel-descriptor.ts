/*
 * Describes the Timeline tab to the main window and lists its three keys in the keyboard help.
 * TimelinePanel is a type-only import, so loading this module does not load the panel; the panel
 * comes from the piece handed to the constructor.
 */
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TimelinePanel } from '../../timeline/timeline-panel.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { PanelDescriptor, type PanelPiece } from '../panel-descriptor.ts';

export class TimelinePanelDescriptor extends PanelDescriptor<TimelinePanel> {
  constructor(piece: PanelPiece<TimelinePanel>) {
    super('timeline', UIString('Timeline'), piece);
  }

  /** For the help and for the panel, which binds the keys. */
  static get ShortcutKeys() {
    // A list even for a single key, because addAlternateKeys takes the keys of a command together.
    const key = (letter: string) => [
      KeyboardShortcut.makeDescriptor(letter, KeyboardShortcut.Modifiers.CtrlOrMeta),
    ];
    return { StartStopRecording: key('e'), SaveToFile: key('s'), LoadFromFile: key('o') };
  }

  override registerShortcuts(): void {
    const keys = TimelinePanelDescriptor.ShortcutKeys;
    const section = Velsor.shortcutsScreen.section(UIString('Timeline Panel'));
    section.addAlternateKeys(keys.StartStopRecording, UIString('Start/stop recording'));
    section.addAlternateKeys(keys.SaveToFile, UIString('Save timeline data'));
    section.addAlternateKeys(keys.LoadFromFile, UIString('Load timeline data'));
  }
}
