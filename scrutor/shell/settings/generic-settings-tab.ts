/*
 * Builds the General settings page, whose controls are mostly bound straight to stored settings,
 * so that a change needs no further step here. The constructor appends the sections in display
 * order and leaves the less simple controls to helpers. Some parts do more than store: the script
 * box follows the backend's replies, the settings for skipping stack frames are passed on to the
 * debugger, and the section for link handlers waits until there are extensions. Listeners are
 * added to shared settings while the page is built and are not taken off here, so each page that
 * is made adds its own.
 */
import { DebuggerModel } from '../../debugger/debugger-model.ts';
import { NewestOnly } from '../../foundation/newest-only.ts';
import { createChild } from '../../foundation/page/elements.ts';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { type Setting, settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isMac } from '../../host/platform.ts';
import { PageAgent } from '../../protocol/agents.ts';
import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';
import { HandlerSelector } from '../../ui/link/handler-selector.ts';
import { colorFormatOptions } from './color-formats.ts';
import { SettingsTab } from './settings-tab.ts';
import { regexValidator } from './validators.ts';

export class GenericSettingsTab extends SettingsTab {
  constructor() {
    super(UIString('General'), 'general-tab-content');
    // Called below without its class, so the static method must not depend on "this".
    const checkbox = SettingsTab.createSettingCheckbox;

    this._appendSection().append(
      checkbox(UIString('Disable cache (while Mirvash is open)'), settings.cacheDisabled),
      createScriptCheckbox(),
    );
    this._appendSection(UIString('Appearance')).append(
      createDrawerCheckbox(
        UIString("Show 'Emulation' view in console drawer."),
        settings.showEmulationViewInDrawer,
      ),
      createDrawerCheckbox(
        UIString("Show 'Rendering' view in console drawer."),
        settings.showRenderingViewInDrawer,
      ),
      checkbox(
        UIString('Split panels vertically when docked to right'),
        settings.splitVerticallyWhenDockedToRight,
      ),
    );
    this._appendSection(UIString('Elements')).append(
      this._createSelectSetting(UIString('Color format'), colorFormatOptions(), settings.colorFormat),
      checkbox(UIString('Show user agent styles'), settings.showUserAgentStyles),
      checkbox(UIString('Word wrap'), settings.domWordWrap),
      checkbox(UIString('Show Shadow DOM'), settings.showShadowDOM),
      checkbox(UIString('Show rulers'), settings.showMetricsRulers),
    );
    // The indentation choices pair the text shown with the value stored, which is the whitespace
    // itself: "4 spaces" stores four blanks. The controls for skipping are spread in from an array
    // because there may be none.
    this._appendSection(UIString('Sources')).append(
      checkbox(UIString('Search in content scripts'), settings.searchInContentScripts),
      checkbox(UIString('Enable JS source maps'), settings.jsSourceMapsEnabled),
      createCSSSourceMapsControls(),
      this._createSelectSetting(
        UIString('Default indentation'),
        [
          [UIString('2 spaces'), '  '],
          [UIString('4 spaces'), '    '],
          [UIString('8 spaces'), '        '],
          [UIString('Tab character'), '\t'],
        ],
        settings.textEditorIndent,
      ),
      checkbox(UIString('Detect indentation'), settings.textEditorAutoDetectIndent),
      checkbox(UIString('Autocompletion'), settings.textEditorAutocompletion),
      checkbox(UIString('Bracket matching'), settings.textEditorBracketMatching),
      checkbox(UIString('Show whitespace characters'), settings.showWhitespacesInEditor),
      ...this._createSkipSteppingControls(),
    );
    this._appendSection(UIString('Profiler')).append(
      checkbox(
        UIString('Show advanced heap snapshot properties'),
        settings.showAdvancedHeapSnapshotProperties,
      ),
      checkbox(UIString('High resolution CPU profiling'), settings.highResolutionCpuProfiling),
    );
    this._appendSection(UIString('Console')).append(
      checkbox(UIString('Log XMLHttpRequests'), settings.monitoringXHREnabled),
      checkbox(UIString('Preserve log upon navigation'), settings.preserveConsoleLog),
    );
    // Fills the %s of the label below, which reads "Enable Cmd + 1-9 shortcut to switch panels" on
    // a Mac.
    const modifier = isMac() ? 'Cmd' : 'Ctrl';
    // Kept in a variable because the section for extensions, when it comes, is placed right before
    // this one.
    const lastSection = this._appendSection();
    lastSection.append(
      checkbox(UIString('Enable %s + 1-9 shortcut to switch panels', modifier), settings.shortcutPanelSwitch),
    );
    this._offerExtensions(lastSection);
  }

  /** Once there are any: the first may come while this page is shown. */
  private _offerExtensions(nextSection: Element): void {
    const registry = Velsor.openAnchorLocationRegistry;
    const offer = () => {
      // The listener stays in place, so the next update of the handlers asks again. Nothing here
      // listens to the extension server itself.
      if (!Velsor.extensionServer?.hasExtensions()) return;
      // Later updates must not add a second section. The selector gets the registry itself and
      // shows handlers that come afterwards.
      registry.removeEventListener('HandlersUpdated', offer);
      const section = this._appendSection(UIString('Extensions'));
      const { element } = new HandlerSelector(registry);
      section.append(this._createCustomSetting(UIString('Open links in'), element));
      // The section is already on the page at this point, and this moves it to its place.
      nextSection.before(section);
    };
    // Subscribing has to come before the first try, since a try that succeeds unsubscribes. The
    // other way round, the listener would outlive it and the next update would add the section
    // twice.
    registry.addEventListener('HandlersUpdated', offer);
    offer();
  }

  /** None without the experiment. */
  private _createSkipSteppingControls(): HTMLElement[] {
    const { skipStackFramesSwitch: isOn, skipStackFramesPattern: pattern } = settings;
    // Attached before the experiment is checked, so that changes to these settings reach the
    // debugger even when the page has no controls for them.
    for (const setting of [isOn, pattern])
      setting.addChangeListener(DebuggerModel.applySkipStackFrameSettings);
    if (!experimentsSettings.frameworksDebuggingSupport.isEnabled()) return [];
    const group = SettingsTab.createSettingFieldset(isOn);
    // The validator only reports. A pattern such as "a(" is still stored when the field is left,
    // so whoever reads the setting must expect patterns that do not compile.
    group.append(
      this._createInputSetting(UIString('Pattern'), pattern, false, 1000, '100px', regexValidator),
    );
    const title = UIString('Skip stepping through sources with particular names');
    const checkbox = SettingsTab.createSettingCheckbox(title, isOn);
    checkbox.append(group);
    return [checkbox];
  }
}

/** Shows what the backend says of the inspected page, which may differ from what was asked for. */
function createScriptCheckbox(): HTMLElement {
  const { javaScriptDisabled } = settings;
  // Made here rather than by the checkbox helper, because the replies below write to it directly.
  const input = document.createElement('input');
  // One object for every query, so that replies can be related to each other. A new one in each
  // call could not do that.
  const replies = new NewestOnly();
  // Also serves as the callback of the switch command, which passes its error, if any, as the
  // refusal. The status is therefore asked for whether the switch worked or not.
  const askForStatus = (refusal?: string | null) =>
    PageAgent.getScriptExecutionStatus(
      replies.callback((error, status) => {
        // A status settles the matter even after a refusal, which is then not reported, as the box
        // shows the real state. The message appears only when both the switch and the query fail.
        if (!error && status) {
          // "forbidden" gives a ticked box that cannot be changed, "disabled" a ticked one that
          // can, and any other status an unticked one that can.
          input.disabled = status === 'forbidden';
          input.checked = status === 'forbidden' || status === 'disabled';
        } else if (refusal) {
          // The box has nothing to go back to.
          Velsor.showErrorMessage(UIString('JavaScript could not be switched: %s', refusal));
        }
      }),
    );
  javaScriptDisabled.addChangeListener(({ data }) =>
    PageAgent.setScriptExecutionDisabled(data, askForStatus),
  );
  // There is no refusal to report on this first query, so its failure stays silent.
  askForStatus();
  // A checkbox bound to the setting would follow each stored value, and could then contradict the
  // backend.
  return SettingsTab.createCheckbox(
    UIString('Disable JavaScript'),
    () => javaScriptDisabled.get(),
    value => javaScriptDisabled.set(value),
    false,
    input,
  );
}

/** With a note on how the drawer is opened. */
function createDrawerCheckbox(title: string, setting: Setting<boolean>): HTMLElement {
  const paragraph = SettingsTab.createSettingCheckbox(title, setting);
  const note = createChild(paragraph, 'div', 'help-field-note');
  note.append(UIString('Hit '));
  createChild(note, 'span', 'help-key').textContent = 'Esc';
  const picture = new StatusBarButton(UIString('Drawer'), 'console-status-bar-item').element;
  // The button is only an illustration with no click listener, so the Tab key should pass it by.
  picture.tabIndex = -1;
  note.append(UIString(' or click the'), picture, UIString('toolbar item'));
  return paragraph;
}

function createCSSSourceMapsControls(): HTMLElement {
  const { createSettingCheckbox, createSettingFieldset } = SettingsTab;
  // The same setting drives the outer box and this group: turning source maps off disables the
  // inner box. Nothing here changes the inner box's stored value.
  const group = createSettingFieldset(settings.cssSourceMapsEnabled);
  group.append(createSettingCheckbox(UIString('Auto-reload generated CSS'), settings.cssReloadEnabled));
  const paragraph = createSettingCheckbox(UIString('Enable CSS source maps'), settings.cssSourceMapsEnabled);
  paragraph.append(group);
  return paragraph;
}
