import '../ui/theme.css';
import '../ui/base.css';
import '../ui/icons.css';
import { loaded } from './start-up.ts';

/** Safari does not wait for the style sheet, and the window measures itself as it starts. */
function startWithStyles(): void {
  if (document.styleSheets.length) loaded();
  else window.addEventListener('load', loaded, { once: true });
}

document.addEventListener('DOMContentLoaded', startWithStyles, { once: true });

// Pulled down, the page would be loaded anew. In a frame, the wheel is to scroll the page around it.
if (window.parent === window) document.documentElement.style.overscrollBehaviorY = 'none';
