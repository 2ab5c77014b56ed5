import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ProfilesPanel } from '../../profiles/profiles-panel.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { PanelDescriptor, type PanelPiece } from '../panel-descriptor.ts';

export class ProfilesPanelDescriptor extends PanelDescriptor<ProfilesPanel> {
  /** A link to a profile: the id of its type, and its uid. */
  static readonly ProfileURLRegExp = /gravik-profile:\/\/(.+)\/(.+)/;

  constructor(piece: PanelPiece<ProfilesPanel>) {
    super('profiles', UIString('Profiles'), piece);
  }

  /** For the help and for the panel, which binds the keys. */
  static get ShortcutKeys() {
    return {
      StartStopRecording: [KeyboardShortcut.makeDescriptor('e', KeyboardShortcut.Modifiers.CtrlOrMeta)],
    };
  }

  override registerShortcuts(): void {
    Velsor.shortcutsScreen
      .section(UIString('Profiles Panel'))
      .addAlternateKeys(
        ProfilesPanelDescriptor.ShortcutKeys.StartStopRecording,
        UIString('Start/stop recording'),
      );
  }
}
