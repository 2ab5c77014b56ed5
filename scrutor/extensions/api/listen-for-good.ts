/**
 * For the page's document and window. A page that writes its document anew, by `document.open`, takes all listeners
 * from both; these come back.
 */
export function listenForGood(target: EventTarget, type: string, listener: (event: Event) => void): void {
  // What is there already is not added twice.
  const listen = () => target.addEventListener(type, listener);
  listen();
  new MutationObserver(listen).observe(document, { childList: true });
}
