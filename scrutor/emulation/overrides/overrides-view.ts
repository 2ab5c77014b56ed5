import './controls.css';
import './overrides-view.css';
import { createElementWithClass, setTextAndTitle } from '../../foundation/page/elements.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { TabbedPane } from '../../ui/view/tabs/tabbed-pane.ts';
import { View } from '../../ui/view/view.ts';
import { DeviceTab } from './device-tab.ts';
import { SensorsTab } from './sensors/sensors-tab.ts';
import { UserAgentTab } from './user-agent-tab.ts';
import { ViewportTab } from './viewport-tab.ts';

/** "Emulation" in the drawer: four tabs that write the overrides' settings, and below them the engine's warning. */
export class OverridesView extends View {
  private readonly _tabbedPane = new TabbedPane();
  private readonly _lastSelectedTabSetting = settings.createSetting('lastSelectedOverridesTab', 'device');
  private readonly _warningFooter = createElementWithClass('div', 'overrides-footer');

  constructor() {
    super();
    this.element.classList.add('overrides-view', 'overrides-controls', 'vbox', 'fill');
    // The drawer has width to spare, and no height.
    this._tabbedPane.verticalTabLayout = true;
    for (const tab of [new DeviceTab(), new ViewportTab(), new UserAgentTab(), new SensorsTab()])
      tab.appendAsTab(this._tabbedPane);
    this._tabbedPane.selectTab(this._lastSelectedTabSetting.get());
    this._tabbedPane.addEventListener('TabSelected', ({ data }) => {
      this._lastSelectedTabSetting.set(data.tabId);
    });
    this._tabbedPane.show(this.element);

    this._warningFooter.role = 'status';
    this.element.append(this._warningFooter);
    this._overridesWarningUpdated();
    Velsor.overridesSupport.addEventListener('OverridesWarningUpdated', this._overridesWarningUpdated, this);
  }

  private _overridesWarningUpdated(): void {
    const message = Velsor.overridesSupport.warningMessage();
    this._warningFooter.classList.toggle('hidden', !message);
    setTextAndTitle(this._warningFooter, message);
  }
}
