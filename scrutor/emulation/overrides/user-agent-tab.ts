import { createChild } from '../../foundation/page/elements.ts';
import { isEnterKey } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { SettingsTab } from '../../shell/settings/settings-tab.ts';
import { watchField } from '../../ui/input/field-watch.ts';
import { OverridesTab } from './overrides-tab.ts';
import { userAgents } from './presets/user-agents.ts';

/** The value of the list's last option, which stands for whatever is typed. */
const other = 'Other';

/** The user agent that the page gives as its own: a browser of the list, or any text. */
export class UserAgentTab extends OverridesTab {
  private readonly _selectElement = document.createElement('select');
  private readonly _otherUserAgentElement = document.createElement('input');

  constructor() {
    super('user-agent', UIString('User Agent'), [settings.overrideUserAgent]);
    const { label, box } = this._createSettingCheckbox(
      UIString('Spoof user agent'),
      settings.overrideUserAgent,
      isOn => {
        // With nothing stored the list shows its first browser.
        if (isOn && this._selectElement.value !== other && !settings.userAgent.get())
          this._userAgentChanged();
      },
    );
    const row = this._createUserAgentSelectRowElement();
    this._disableOnDevice(box, row);
    this.element.append(label, row);
  }

  private _createUserAgentSelectRowElement(): HTMLFieldSetElement {
    const { userAgent } = settings;
    const [list, field] = [this._selectElement, this._otherUserAgentElement];
    const fieldset = SettingsTab.createSettingFieldset(settings.overrideUserAgent);
    createChild(fieldset, 'div', 'overrides-column').append(list, field);
    list.ariaLabel = UIString('Browser');
    for (const [title, text] of userAgents) list.add(new Option(title, text));
    list.add(new Option(UIString('Other'), other));
    field.type = 'text';
    field.ariaLabel = UIString('User agent');
    if (userAgent.get()) this._show(userAgent.get());

    list.addEventListener('change', () => this._userAgentChanged());
    userAgent.addChangeListener(this._userAgentSettingChanged, this);
    fieldset.addEventListener('dblclick', () => {
      if (fieldset.disabled) return;
      list.value = other;
      this._userAgentChanged();
    });
    const store = () => {
      if (field.value !== userAgent.get()) userAgent.set(field.value);
    };
    watchField(field, { left: store, takenAway: () => this._userAgentSettingChanged() });
    // Whoever then reloads the page by a key never leaves the field.
    field.addEventListener('keydown', event => {
      if (isEnterKey(event)) store();
    });
    return fieldset;
  }

  private _userAgentChanged(): void {
    const { value } = this._selectElement;
    if (value !== other) {
      settings.userAgent.set(value);
      return;
    }
    this._otherUserAgentElement.readOnly = false;
    this._otherUserAgentElement.focus();
  }

  private _userAgentSettingChanged(): void {
    this._show(settings.userAgent.get());
    // Not disabled, or it would not hear the double click that frees it.
    this._otherUserAgentElement.readOnly = this._selectElement.value !== other;
  }

  private _show(userAgent: string): void {
    this._selectElement.value = userAgents.some(([, text]) => text === userAgent) ? userAgent : other;
    this._otherUserAgentElement.value = userAgent;
    this._otherUserAgentElement.title = userAgent;
  }
}
