import { StatusBarButton } from '../../ui/bar/status-bar-button.ts';

/** A button that repeats its command for as long as it is held. */
export function appendReplayButton(
  bar: HTMLElement,
  title: string,
  className: string,
  command: () => void,
): StatusBarButton {
  const button = new StatusBarButton(title, `${className} canvas-replay-button`);
  button.makeLongClickEnabled();
  for (const event of ['click', 'longClickDown', 'longClickPress'] as const)
    button.addEventListener(event, command);
  bar.append(button.element);
  return button;
}
