/*
 * Fills the "All Panels" section of the shortcuts screen with key descriptions. It binds no key
 * itself, so a change here alters what the user reads and not what a key does.
 * Velsor.shortcutsScreen has to exist before the call, and startUp creates it just before.
 */
import { experimentsSettings } from '../foundation/settings/experiments.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { isMac } from '../host/platform.ts';
import { SourcesPanelDescriptor } from '../shell/descriptors/sources-panel-descriptor.ts';
import { InspectElementModeController } from '../shell/inspect-element-mode-controller.ts';
import { GoToLineDialog } from '../ui/dialogs/go-to-line-dialog.ts';
import { KeyboardShortcut } from '../ui/input/keyboard-shortcut.ts';

/** Describes the keys that work in every panel. */
export function registerShortcuts(): void {
  const { makeDescriptor, Keys, Modifiers } = KeyboardShortcut;
  const { Alt, CtrlOrMeta, Meta, Shift } = Modifiers;
  const section = Velsor.shortcutsScreen.section(UIString('All Panels'));
  section.addRelatedKeys(
    [makeDescriptor('[', CtrlOrMeta), makeDescriptor(']', CtrlOrMeta)],
    UIString('Go to the panel to the left/right'),
  );
  // Modifiers are bits joined with |, so this pair differs from the one above by Alt alone.
  section.addRelatedKeys(
    [makeDescriptor('[', CtrlOrMeta | Alt), makeDescriptor(']', CtrlOrMeta | Alt)],
    UIString('Go back/forward in panel history'),
  );
  section.addKey(makeDescriptor(Keys.Tilde, CtrlOrMeta), UIString('Show console'));
  // Read once: the text stays as it is when the experiment is switched later.
  const keepsClosed = experimentsSettings.doNotOpenDrawerOnEsc.isEnabled();
  section.addKey(makeDescriptor(Keys.Esc), keepsClosed ? UIString('Hide drawer') : UIString('Toggle drawer'));
  section.addKey(makeDescriptor('f', CtrlOrMeta), UIString('Search'));
  // Each of these is a list of keys, of which the first is shown.
  const { SearchAllSources, GoToSource } = SourcesPanelDescriptor.ShortcutKeys;
  section.addKey(SearchAllSources[0], UIString('Search across all sources'));
  section.addKey(InspectElementModeController.createShortcut(), UIString('Select node to inspect'));
  section.addKey(GoToSource[0], UIString('Go to source'));
  // Meta is the Command key, so the pair is listed on a Mac alone.
  if (isMac()) {
    section.addRelatedKeys(
      [makeDescriptor('g', Meta), makeDescriptor('g', Meta | Shift)],
      UIString('Find next/previous'),
    );
  }
  section.addKey(GoToLineDialog.createShortcut(), UIString('Go to line'));
  section.addAlternateKeys([makeDescriptor(Keys.F1), makeDescriptor('?')], UIString('Show general settings'));
}
