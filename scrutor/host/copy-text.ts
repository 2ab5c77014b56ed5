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
