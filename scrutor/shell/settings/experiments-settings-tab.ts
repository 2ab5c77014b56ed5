/*
 * Builds the settings page for experiments: a warning first, then one checkbox per experiment, all
 * in the constructor.
 */
import { createChild } from '../../foundation/page/elements.ts';
import { experimentsSettings } from '../../foundation/settings/experiments.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { SettingsTab } from './settings-tab.ts';

export class ExperimentsSettingsTab extends SettingsTab {
  constructor() {
    super(UIString('Experiments'), 'experiments-tab-content');
    const section = this._appendSection();
    const warning = createChild(section, 'p');
    createChild(warning, 'span', 'settings-experiments-warning-subsection-warning').textContent =
      UIString('WARNING:');
    // The two spans would otherwise run together, as no blank is added between elements.
    warning.append(' ');
    createChild(warning, 'span', 'settings-experiments-warning-subsection-message').textContent = UIString(
      'These experiments could be dangerous and may require restart.',
    );
    for (const experiment of experimentsSettings.experiments()) {
      const input = document.createElement('input');
      // The box reads and writes the experiment through its own two functions, because there is no
      // Setting object here to bind it to.
      const checkbox = SettingsTab.createCheckbox(
        UIString(experiment.title),
        () => experiment.isEnabled(),
        isEnabled => experiment.setEnabled(isEnabled),
        false,
        input,
      );
      // This is the experiment's own name, not the text shown beside the box.
      input.name = experiment.name;
      section.append(checkbox);
    }
  }
}
