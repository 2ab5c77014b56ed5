// Writes scrutor/ui/icons.css. To add an icon, add a line here and run `node scripts/icons.mjs`.
import { readFileSync, writeFileSync } from 'node:fs';

/** Our name, the name in lucide-static, and the class of what carries the icon. */
const icons = [
  ['record', 'circle-dot', '.record-profile-status-bar-item'],
  ['clear', 'ban', '.clear-status-bar-item'],
  ['filter', 'funnel', '.filter-status-bar-item'],
  ['large-rows', 'rows-3', '.network-larger-resources-status-bar-item'],
  ['drawer', 'panel-bottom', '.console-status-bar-item'],
  ['settings', 'settings', '.settings-status-bar-item'],
  ['dock-bottom', 'panel-bottom-close', '.dock-status-bar-item.toggled-bottom'],
  ['dock-right', 'panel-right-close', '.dock-status-bar-item.toggled-right'],
  ['undock', 'app-window', '.dock-status-bar-item.toggled-undock'],

  ['error', 'circle-alert', '.error-icon-small'],
  ['warning', 'triangle-alert', '.warning-icon-small'],

  ['document', 'file-text', '.network-type-document'],
  ['stylesheet', 'palette', '.network-type-stylesheet'],
  ['image', 'image', '.network-type-image'],
  ['script', 'file-code', '.network-type-script'],
  ['xhr', 'braces', '.network-type-xhr'],
  ['font', 'type', '.network-type-font'],
  ['websocket', 'cable', '.network-type-websocket'],
  ['other', 'file', '.network-type-other'],

  // Drawn by the style sheets of the components that need them.
  ['close', 'x'],
  ['remove', 'trash-2'],
  ['search', 'search'],
  ['check', 'check'],
  ['up', 'chevron-up'],
  ['down', 'chevron-down'],
  ['right', 'chevron-right'],
];

/**
 * An entry with a third item gives two things: `error` becomes `--icon-error` in `:root`, and a
 * rule that sets `--icon` to it on `.error-icon-small`, where the shared mask picks it up. An
 * entry without one, such as `close`, gives the variable alone.
 */
const css = `/* Written by scripts/icons.mjs. The drawings are those of lucide (https://lucide.dev), ISC licence. */
:root {
${icons.map(([name, icon]) => `  --icon-${name}: url("${dataURL(icon)}");`).join('\n')}
}

/* Masks, so that an icon takes the colour of the text around it. */
.glyph,
.error-icon-small,
.warning-icon-small,
[class*="network-type-"] .icon:empty,
.icon[class*="network-type-"]:empty {
  background-color: currentColor;
  mask: var(--icon) center / contain no-repeat;
}

.error-icon-small,
.warning-icon-small {
  display: inline-block;
  flex: none;
  width: 13px;
  height: 13px;
  vertical-align: -2px;
}

.error-icon-small {
  color: var(--error);
}

.warning-icon-small {
  color: var(--warning);
}

${icons
  .filter(([, , carrier]) => carrier)
  .map(([name, , carrier]) => `${carrier} {\n  --icon: var(--icon-${name});\n}`)
  .join('\n\n')}
`;
// Replaces the whole sheet, so edits made there by hand are lost. A drawing that can't be read
// throws while the text is put together, which leaves the old sheet as it was.
writeFileSync(new URL('../scrutor/ui/icons.css', import.meta.url), css);

function dataURL(icon) {
  const file = new URL(`../node_modules/lucide-static/icons/${icon}.svg`, import.meta.url);
  // The order matters: runs of white space shrink to one space first, because the step after it
  // takes away only one on either side of a bracket. Double quotes must go, since the address
  // stands between double quotes in `url("…")`.
  const text = readFileSync(file, 'utf8')
    .replace(/<!--.*?-->/gs, '')
    .replace(/\s+class="[^"]*"/, '')
    .replace(/\s+/g, ' ')
    .replace(/ ?([<>]) ?/g, '$1')
    .replaceAll('"', "'");
  // A bare `#` would begin a fragment and cut the drawing off, and a bare `%` would read as an
  // escape. One pass does all four characters, so `<` becomes `%3C` and its `%` isn't escaped
  // again.
  return `data:image/svg+xml,${text.trim().replace(/[%#<>]/g, encodeURIComponent)}`;
}
