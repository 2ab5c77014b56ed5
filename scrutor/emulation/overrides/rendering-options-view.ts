import './controls.css';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { SettingsTab } from '../../shell/settings/settings-tab.ts';
import { View } from '../../ui/view/view.ts';

/** "Rendering" in the drawer: what the backend draws over the inspected page. A box that it refuses jumps back. */
export class RenderingOptionsView extends View {
  constructor() {
    super();
    this.element.classList.add('rendering-options-view', 'overrides-controls', 'overrides-tab');
    const overlays = [
      [UIString('Paint rectangles'), settings.showPaintRects!],
      [UIString('Layer borders'), settings.showDebugBorders!],
      [UIString('Continuous painting'), settings.continuousPainting!],
      [UIString('Frame rate'), settings.showFPSCounter!],
      [UIString('Scroll bottlenecks'), settings.showScrollBottleneckRects!],
    ] as const;
    for (const [title, setting] of overlays)
      this.element.append(SettingsTab.createSettingCheckbox(title, setting, true));
  }
}
