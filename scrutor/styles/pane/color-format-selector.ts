/*
 * Ties a drop-down list to `settings.colorFormat` in both directions: a choice in the list is
 * written to the setting, and a change of the setting is shown in the list.
 */
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consumeEvent } from '../../foundation/page/events.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { colorFormatOptions } from '../../shell/settings/color-formats.ts';

/** Looks like the buttons beside it, and opens the list of formats. It follows the setting from then on. */
export function createColorFormatSelector(): HTMLElement {
  const element = createElementWithClass('span', 'pane-title-button color-format');
  const select = createChild(element, 'select');
  select.title = UIString('Color format');
  for (const [label, value] of colorFormatOptions()) select.add(new Option(label, value));
  const showSetting = () => {
    select.value = settings.colorFormat.get();
    // A stored value that no option has leaves `selectedIndex` at -1 and the list blank. The first
    // option is shown then, while the setting keeps its value.
    if (select.selectedIndex < 0) select.selectedIndex = 0;
  };
  showSetting();
  settings.colorFormat.addChangeListener(showSetting);
  select.addEventListener('change', () => settings.colorFormat.set(select.value));
  select.addEventListener('click', consumeEvent);
  return element;
}
