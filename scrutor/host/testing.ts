/**
 * The page takes itself to be on Linux, whatever the machine. So tests press `Control` for what the front-end does, and
 * `ControlOrMeta` only for what the browser does itself, such as copying: there a Mac keeps its own keys.
 */
export function pretendLinux(): void {
  const userAgent = navigator.userAgent.replace(/\(.*?\)/, '(X11; Linux x86_64)');
  Object.defineProperty(navigator, 'userAgent', { get: () => userAgent, configurable: true });
  Object.defineProperty(navigator, 'platform', { get: () => 'Linux x86_64', configurable: true });
}
