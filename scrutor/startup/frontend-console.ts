import { Velsor } from '../foundation/velsor.ts';
import { ConsoleMessage, type MessageLevel } from '../runtime/console/console-message.ts';
import { coverFieldsWith } from '../ui/input/field-watch.ts';
import { keepFocusWhile } from '../ui/input/typing.ts';

/** How often to look whether the console exists by now, while messages wait for it; in ms. */
const consolePollInterval = 1000;

interface QueuedMessage {
  text: string;
  level: MessageLevel;
  show: boolean;
}

const queued: QueuedMessage[] = [];
let interval: number | undefined;

/** Puts a message into the front-end's console, at once or as soon as there is one. */
export function log(text: string, level: MessageLevel = 'debug', show = false): void {
  queued.push({ text, level, show });
  if (Velsor.console) flush();
  else interval ??= window.setInterval(() => Velsor.console && flush(), consolePollInterval);
}

export function showErrorMessage(error: string): void {
  log(error, 'error', true);
}

function flush(): void {
  clearInterval(interval);
  interval = undefined;
  for (const { text, level, show } of queued.splice(0)) {
    Velsor.console.addMessage(ConsoleMessage.create(ConsoleMessage.MessageSource.Other, level, text));
    if (show) showConsole();
  }
}

/** For the user who has asked for it, and goes on typing there. */
export function openConsole(): void {
  const { scrutorView } = Velsor;
  // One that opens gives the focus itself, once it is there.
  const drawer = scrutorView.drawer();
  const isDrawerOpen = drawer.visible();
  if (!isConsolePanelCurrent()) scrutorView.showViewInDrawer('console');
  if (isConsolePanelCurrent() || isDrawerOpen)
    coverFieldsWith(drawer.element, () => Velsor.consoleView.afterShow());
}

/** For something to look at, in the console's own panel when that is the current one, else in the drawer. */
export function showConsole(): void {
  if (!isConsolePanelCurrent()) keepFocusWhile(() => Velsor.scrutorView.revealViewInDrawer('console'));
}

function isConsolePanelCurrent(): boolean {
  return Velsor.scrutorView.currentPanel()?.name === 'console';
}

/** Runs the expression as if the user had typed it into the console. */
export function evaluateInConsole(expression: string, showResultOnly?: boolean): void {
  showConsole();
  keepFocusWhile(() => Velsor.consoleView.evaluateUsingTextPrompt(expression, showResultOnly));
}

/** Keeps the counter in the tool bar in step with the console. */
export function watchErrorCounts(): void {
  Velsor.console.addEventListener('console-message-added', countWithNextFrame);
  Velsor.console.addEventListener('repeat-count-updated', countWithNextFrame);
  // The model announces a clear while it still has the old counts.
  Velsor.console.addEventListener('console-cleared', () => Velsor.scrutorView.setErrorAndWarningCounts(0, 0));
}

let isCountDue = false;

/** The tabs are laid out anew for a counter that has changed: too dear for each of a thousand errors at once. */
function countWithNextFrame(): void {
  if (isCountDue) return;
  isCountDue = true;
  requestAnimationFrame(() => {
    isCountDue = false;
    updateErrorCounts();
  });
}

export function updateErrorCounts(): void {
  Velsor.scrutorView.setErrorAndWarningCounts(Velsor.console.errors, Velsor.console.warnings);
}
