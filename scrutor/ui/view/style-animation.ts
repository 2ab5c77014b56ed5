/** Style property names with their values: px, for "opacity" a bare number. */
export type StyleValues = Record<string, number>;

export interface StyleAnimation {
  element: HTMLElement;
  /** Read from the element when absent. */
  start?: StyleValues;
  end: StyleValues;
}

export interface AnimationController {
  /** Gives every property its end value now. Nothing else stops an animation. */
  forceComplete(): void;
}

/** Whether the user has asked the system for less motion: then nothing flies, slides or turns. */
export function wantsLessMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}

/** Moves styles evenly over `duration` ms. `callback` runs after every frame, with true after the last. */
export function animateStyle(
  animations: StyleAnimation[],
  duration: number,
  callback?: (finished: boolean) => void,
): AnimationController {
  const startTime = Date.now();
  const time = wantsLessMotion() ? 0 : duration;
  let completed = false;

  for (const animation of animations) {
    const { element, start, end } = animation;
    if (start) setStyles(element, start, name => start[name]);
    else animation.start = readStyles(element, Object.keys(end));
  }
  requestAnimationFrame(onFrame);
  return { forceComplete: () => !completed && draw(true) };

  function onFrame(): void {
    if (completed) return;
    draw(Date.now() - startTime >= time);
    if (!completed) requestAnimationFrame(onFrame);
  }

  function draw(isLast: boolean): void {
    const progress = isLast ? 1 : (Date.now() - startTime) / time;
    for (const { element, start, end } of animations)
      setStyles(element, end, name =>
        isLast ? end[name] : start![name] + (end[name] - start![name]) * progress,
      );
    completed = isLast;
    callback?.(isLast);
  }
}

function setStyles(element: HTMLElement, names: StyleValues, value: (name: string) => number): void {
  for (const name in names) {
    const unit = name === 'opacity' ? '' : 'px';
    element.style.setProperty(name, `${value(name)}${unit}`);
  }
}

function readStyles(element: HTMLElement, names: string[]): StyleValues {
  const computed = getComputedStyle(element);
  return Object.fromEntries(names.map(name => [name, Number.parseInt(computed.getPropertyValue(name), 10)]));
}
