import { Velsor } from '../../foundation/velsor.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { elementDragStart } from '../../ui/input/dragging.ts';

/** A drag asks for the other side once less than this share of its way to that edge is left. */
const remainingShare = 2 / 3;

/** Dragging the bar of a docked window towards the right edge, or the bottom one, asks the host to dock it there. */
export function installDockDrag(bar: HTMLElement, isHandle: (target: Element) => boolean): void {
  bar.addEventListener('pointerdown', start => {
    const side = Velsor.dockController.dockSide();
    if ((side !== 'bottom' && side !== 'right') || !isHandle(start.target as Element)) return;
    const otherSide = side === 'bottom' ? 'right' : 'bottom';
    const startDistance = distanceTo(otherSide, start);
    // Asking ends the drag: the window moves from under the pointer, and the distances mean nothing any more.
    const askIfNear = (event: PointerEvent) => {
      const isNear = distanceTo(otherSide, event) < startDistance * remainingShare;
      if (isNear) ScrutorFrontendHost.requestSetDockSide(otherSide);
      return isNear;
    };
    elementDragStart(undefined, askIfNear, askIfNear, 'default', start);
  });
}

function distanceTo(edge: 'right' | 'bottom', { clientX, clientY }: PointerEvent): number {
  return edge === 'right' ? window.innerWidth - clientX : window.innerHeight - clientY;
}
