/*
 * Puts a timeline panel over a test backend into the real document, drives it with DOM events and
 * reads the resulting texts back. `showTimeline` has to run first, since the finders search below
 * the shared `root`, which it replaces at each call. The recording helpers pair a click with the
 * backend's answer, and `showRecords` chains them into a finished recording.
 */
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { TestBackend } from '../../network/testing.ts';
import { DockController } from '../../shell/dock-controller.ts';
import { View } from '../../ui/view/view.ts';
import { startWorkspace } from '../../workspace/testing.ts';
import { categories } from '../model/categories.ts';
import type { TimelineEvent } from '../model/timeline-event.ts';
import { push, startTimelineManager } from '../testing.ts';
import { TimelinePanel } from '../timeline-panel.ts';

let root: View | undefined;

/** A new panel over a new backend. Ten rows fit in whole. */
export function showTimeline({ mode = 'Events' } = {}): {
  panel: TimelinePanel;
  backend: TestBackend;
} {
  // Takes the previous call's panel out of the document, so that two do not stand there at once.
  root?.detach();
  const backend = startTimelineManager(startWorkspace());
  Velsor.dockController = new DockController();
  settings.createSetting('timelineOverviewMode', '').set(mode);
  settings.createSetting('timelineGlueRecords', false).set(false);
  // The categories are shared by the whole page, so one that an earlier test has hidden would
  // otherwise stay hidden here.
  for (const category of Object.values(categories())) category.hidden = false;
  root = new View();
  root.markAsRoot();
  // A fixed size keeps the number of rows to a page and the bars' positions independent of the
  // browser window.
  root.element.style.cssText = 'position: relative; width: 1281px; height: 520px';
  root.show(document.body);
  const panel = new TimelinePanel();
  panel.show(root.element);
  return { panel, backend };
}

/** As the user does with the button. */
export function startRecording(backend: TestBackend): void {
  click('.record-profile-status-bar-item');
  backend.answer('Timeline.start');
}

export function stopRecording(backend: TestBackend): void {
  click('.record-profile-status-bar-item');
  backend.answer('Timeline.stop');
}

/** A new panel that has recorded these, with the window over all of them. */
export function showRecords(...records: TimelineEvent[]): ReturnType<typeof showTimeline> {
  const shown = showTimeline();
  startRecording(shown.backend);
  push(shown.backend, ...records);
  stopRecording(shown.backend);
  // Without this, records outside the current window could be missing from the rows.
  find('.overview-grid').dispatchEvent(new MouseEvent('dblclick'));
  return shown;
}

export function selectMode(mode: string): void {
  // It has to bubble to reach a listener that sits on an ancestor of the item.
  find(`.timeline-overview-sidebar-${mode.toLowerCase()}`).dispatchEvent(
    new MouseEvent('mousedown', { bubbles: true }),
  );
}

export function find<Found extends HTMLElement>(selector: string): Found {
  // The first match in document order. Without a match the caller fails at its next access, and
  // the test with it.
  return findAll<Found>(selector)[0];
}

export function findAll<Found extends HTMLElement>(selector: string): Found[] {
  return [...root!.element.querySelectorAll<Found>(selector)];
}

export function click(selector: string): void {
  find(selector).click();
}

export function type(selector: string, text: string): void {
  const field = find<HTMLInputElement>(selector);
  // Setting the value from a script fires no event, so the input event is sent by hand.
  field.value = text;
  field.dispatchEvent(new Event('input'));
}

/** Returns whether the key was consumed. */
export function press(key: string, on = find('.timeline-records'), init?: KeyboardEventInit): boolean {
  // `dispatchEvent` returns false once a listener has prevented the default, which works only with
  // a cancelable event. `init` comes last and can override the other fields.
  return !on.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init }));
}

export function textsOf(selector: string): string[] {
  return findAll(selector).map(element => element.textContent);
}

export const rows = () => textsOf('.timeline-tree-item');
/**
 * Undefined while no row is selected.
 */
export const selectedRow = () => textsOf('.timeline-tree-item.selected')[0];
export const counter = () => find('.timeline-records-counter').textContent;
/**
 * Thin spaces become plain ones, so that tests can write the expected title with ordinary spaces.
 */
export const detailsTitle = () => find('.timeline-details-view-title').textContent.replaceAll('\u2009', ' ');

export function rowTitled(text: string): HTMLElement {
  // Compares the whole text of the row, not a part of it.
  return findAll('.timeline-tree-item').find(row => row.textContent === text)!;
}
