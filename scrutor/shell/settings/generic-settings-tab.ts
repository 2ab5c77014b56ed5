import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { isMac } from '../../host/platform.ts';
import { PageAgent } from '../../protocol/agents.ts';
import { HandlerSelector } from '../../ui/link/handler-selector.ts';
import { SettingsTab } from './settings-tab.ts';

export class GenericSettingsTab extends SettingsTab {
  constructor() {
    super(UIString('General'), 'general-tab-content');
    const checkbox = SettingsTab.createSettingCheckbox;

    this._appendSection().append(
      checkbox(UIString('Disable cache (while Mirvash is open)'), settings.cacheDisabled),
      createScriptCheckbox(),
    );
    this._appendSection(UIString('Elements')).append(
      checkbox(UIString('Show rulers'), settings.showMetricsRulers),
    );
    this._appendSection(UIString('Sources')).append(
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
      checkbox(UIString('Bracket matching'), settings.textEditorBracketMatching),
      checkbox(UIString('Show whitespace characters'), settings.showWhitespacesInEditor),
    );
    this._appendSection(UIString('Console')).append(
      checkbox(UIString('Log XMLHttpRequests'), settings.monitoringXHREnabled),
      checkbox(UIString('Preserve log upon navigation'), settings.preserveConsoleLog),
    );
    const linkHandlers = Velsor.openAnchorLocationRegistry;
    if (linkHandlers.handlerNames.length > 1) {
      const { element } = new HandlerSelector(linkHandlers);
      this._appendSection(UIString('Extensions')).append(
        this._createCustomSetting(UIString('Open links in'), element),
      );
    }
    const modifier = isMac() ? 'Cmd' : 'Ctrl';
    this._appendSection().append(
      checkbox(UIString('Enable %s + 1-9 shortcut to switch panels', modifier), settings.shortcutPanelSwitch),
    );
  }
}

/** Shows what the backend says of the inspected page, which may differ from what was asked for. */
function createScriptCheckbox(): HTMLElement {
  const { javaScriptDisabled } = settings;
  const input = document.createElement('input');
  const askForStatus = () =>
    PageAgent.getScriptExecutionStatus((error, status) => {
      if (error || !status) return;
      input.disabled = status === 'forbidden';
      input.checked = status === 'forbidden' || status === 'disabled';
    });
  javaScriptDisabled.addChangeListener(({ data }) =>
    PageAgent.setScriptExecutionDisabled(data, askForStatus),
  );
  askForStatus();
  return SettingsTab.createCheckbox(
    UIString('Disable JavaScript'),
    () => javaScriptDisabled.get(),
    value => javaScriptDisabled.set(value),
    false,
    input,
  );
}
