import './settings-screen.css';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { HelpScreen } from '../../ui/dialogs/help-screen.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import { View, type ViewFactory } from '../../ui/view/view.ts';
import { createShortcutsTab } from './shortcuts-tab.ts';
import { experimentsTab, generalTab, workspaceTab } from './tab-pieces.ts';
import { integerValidator, regexValidator } from './validators.ts';

/** The user's preferences. Its pages are built once; the one shown last is remembered over reloads. */
export class SettingsScreen extends HelpScreen {
  static readonly Tabs = {
    General: 'general',
    /** No tab has this id: the overrides are shown in the drawer. */
    Overrides: 'overrides',
    Workspace: 'workspace',
    Experiments: 'experiments',
    Shortcuts: 'shortcuts',
  } as const;
  static readonly regexValidator = regexValidator;
  static readonly integerValidator = integerValidator;

  private readonly _tabbedPane = new TabbedPane();
  private readonly _lastSelectedTabSetting = settings.createSetting<string>(
    'lastSelectedSettingsTab',
    SettingsScreen.Tabs.General,
  );

  constructor(private readonly _onHide: () => void) {
    super(UIString('Settings'));
    this.element.id = 'settings-screen';
    const { General, Workspace, Experiments, Shortcuts } = SettingsScreen.Tabs;
    this._tabbedPane.verticalTabLayout = true;
    this._appendTab(General, UIString('General'), (arrived, failed) =>
      generalTab.use(({ GenericSettingsTab }) => arrived(new GenericSettingsTab()), failed),
    );
    this._appendTab(Workspace, UIString('Workspace'), (arrived, failed) =>
      workspaceTab.use(({ WorkspaceSettingsTab }) => arrived(new WorkspaceSettingsTab()), failed),
    );
    // Elsewhere the choices would have no effect.
    if (experimentsSettings.experimentsEnabled()) {
      this._appendTab(Experiments, UIString('Experiments'), (arrived, failed) =>
        experimentsTab.use(({ ExperimentsSettingsTab }) => arrived(new ExperimentsSettingsTab()), failed),
      );
    }
    const shortcuts = createShortcutsTab(Velsor.shortcutsScreen.sections());
    this._tabbedPane.appendTab(Shortcuts, UIString('Shortcuts'), shortcuts);
    this.selectTab(this._lastSelectedTabSetting.get());
    this._tabbedPane.addEventListener('TabSelected', this._tabSelected, this);
  }

  private _appendTab(id: string, title: string, factory: ViewFactory): void {
    this._tabbedPane.appendTab(id, title, new View());
    this._tabbedPane.setTabViewFactory(id, factory);
  }

  /** An id that no tab has changes nothing. */
  selectTab(tabId: string): void {
    this._tabbedPane.selectTab(tabId);
  }

  private _tabSelected(): void {
    this._lastSelectedTabSetting.set(this._tabbedPane.selectedTabId!);
    // The control that had the focus may have gone with its tab.
    if (this.isShowing()) this.focus();
  }

  override wasShown(): void {
    this._tabbedPane.show(this.contentElement);
    super.wasShown();
  }

  /** From here the arrow keys lead to the other tabs, and the Tab key into the page of this one. */
  override defaultFocusedElement(): HTMLElement | undefined {
    return this._tabbedPane.selectedTabElement;
  }

  /** Space ticks boxes here. */
  override isClosingKey(keyCode: number): boolean {
    const { Enter, Esc } = KeyboardShortcut.Keys;
    return keyCode === Enter.code || keyCode === Esc.code;
  }

  override willHide(): void {
    this._onHide();
    super.willHide();
  }
}
