/**
 * Puts the text on the clipboard; false when the browser refuses, as it does without a user's action. The
 * page comes over plain http, where the copy command is the only way.
 */
export function copyText(text: string): boolean {
  let copied = false;
  const handOver = (event: ClipboardEvent) => {
    event.stopImmediatePropagation();
    event.preventDefault();
    event.clipboardData?.setData('text/plain', text);
    copied = true;
  };
  // Preventing this event enables the command also where nothing is selected.
  const enable = (event: Event) => event.preventDefault();

  window.addEventListener('copy', handOver, true);
  window.addEventListener('beforecopy', enable, true);
  const accepted = document.execCommand('copy');
  window.removeEventListener('copy', handOver, true);
  window.removeEventListener('beforecopy', enable, true);
  return accepted && copied;
}

/** Counts what the user has wanted to copy, in the order of asking. */
let wishes = 0;
/** Which of them the clipboard holds. */
let copiedWish = 0;

function noteCopy(): void {
  copiedWish = ++wishes;
}

/** For a text that is still to come: by then the clipboard may hold what the user has asked for later. */
export function copyWhenItComes(copy: (text: string) => void): (text: string) => void {
  // What was copied before does not matter, and a listener that is there already is not added again.
  for (const type of ['copy', 'cut']) window.addEventListener(type, noteCopy, true);
  const wish = ++wishes;
  return text => {
    if (wish < copiedWish) return;
    copy(text);
    copiedWish = wish;
  };
}
