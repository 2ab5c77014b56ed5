import { expect, onTestFinished } from 'vitest';
import { startDOMModel, TestPage } from '../../dom/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { CPUProfilerModel } from '../../profiles/model/cpu-profiler-model.ts';
import { TimelineManager } from '../../timeline/model/timeline-manager.ts';
import { pixelAt } from '../../ui/view/testing.ts';
import { ScreencastView } from './screencast-view.ts';

/** A fresh backend with the models that the mirror follows. */
export function startDevice(): TestBackend {
  const backend = startDOMModel();
  Velsor.timelineManager = new TimelineManager();
  Velsor.cpuProfilerModel = new CPUProfilerModel();
  return backend;
}

/** A mirror with a room of 400 by 600 px. Its frames show 200 by 300 px of the page, and so fill it. */
export class Mirror {
  readonly view = new ScreencastView();
  readonly canvas = this.view.element.querySelector('canvas')!;
  readonly keyField = this.find<HTMLInputElement>('.screencast-key-field');
  readonly page: TestPage;

  constructor(
    readonly backend: TestBackend,
    markup = '',
  ) {
    this.page = new TestPage(backend, markup);
    this.page.load();
    this.view.element.style.cssText = 'width: 470px; height: 699px';
    this.view.markAsRoot();
    this.view.show(document.body);
    onTestFinished(() => this.view.detach());
  }

  find<Found extends HTMLElement>(selector: string): Found {
    return this.view.element.querySelector(selector)!;
  }

  /** The parameters of the commands of that name that have not been answered. */
  sent(method: string) {
    return this.backend.sent(method).map(({ params }) => params);
  }

  /** Until the mirror has settled after being shown. */
  async casting(): Promise<void> {
    await expect.poll(() => this.sent('Page.startScreencast').length).toBe(2);
  }

  sendFrame(data: string, metadata: object = {}): void {
    const viewport = { x: 0, y: 0, width: 200, height: 300 };
    this.backend.report('Page.screencastFrame', {
      data,
      metadata: { deviceScaleFactor: 2, pageScaleFactor: 1, viewport, ...metadata },
    });
  }

  /** Until the frame is drawn, which takes a grey other than that of the frame before. */
  async showFrame(grey: number, metadata?: object): Promise<void> {
    this.sendFrame(frameOf(grey), metadata);
    await expect.poll(this.grey).toBe(grey);
  }

  readonly grey = () => pixelAt(this.canvas, this.canvas.width - 9, this.canvas.height - 9)[0];

  /** At a place of the canvas. */
  mouse(type: string, x: number, y: number, init: WheelEventInit = {}): MouseEvent {
    const { left, top } = this.canvas.getBoundingClientRect();
    const whole = {
      bubbles: true,
      cancelable: true,
      isPrimary: true,
      clientX: left + x,
      clientY: top + y,
      ...init,
    };
    const event = type === 'wheel' ? new WheelEvent(type, whole) : new PointerEvent(type, whole);
    this.canvas.dispatchEvent(event);
    return event;
  }
}

/** A JPEG of one grey, as base64. */
export function frameOf(grey: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 20, height: 30 });
  const context = canvas.getContext('2d')!;
  context.fillStyle = `rgb(${grey} ${grey} ${grey})`;
  context.fillRect(0, 0, 20, 30);
  return canvas.toDataURL('image/jpeg', 1).split(',')[1];
}
