// Runs before each file of unit tests.
import './ui/theme.css';
import './ui/base.css';
import { longestWait } from './foundation/edit-queue.ts';
import { pretendLinux } from './host/testing.ts';

pretendLinux();

// Files follow each other in one browser, in any order, and would start with the settings that the one before has
// stored.
localStorage.clear();
// They run in a frame of the runner's page, and the front-end takes no focus from the pages around it.
window.focus();
// As in the front-end's own page, where everything is positioned. The runner's style asks for the whole window.
document.body.style.cssText = 'height: 0; min-height: 0';

// What waits for an answer that may never come is for tests that set the clock themselves. On a busy machine it would
// give up in the midst of any other test, or of the next one.
const { setTimeout } = window;
const never = 2 ** 31 - 1;
window.setTimeout = ((task: TimerHandler, time = 0, ...parameters: unknown[]) =>
  setTimeout(task, time < longestWait ? time : never, ...parameters)) as typeof setTimeout;
