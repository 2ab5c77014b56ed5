import { useApp } from './app.ts';
import { products } from './catalogue.ts';
import { meetHostileServer } from './hostile.ts';
import { Recorder } from './recorder.ts';
import { visitWebsite } from './website.ts';

/** Traffic of an invented shop, the same at every start: one protocol message a line. */
export function recordShop(): string[] {
  const recorder = new Recorder(2207, new Date('2026-05-12T09:30:00Z'));
  // First, since the list opens on what came last.
  meetHostileServer(recorder);
  visitWebsite(recorder);
  useApp(recorder, products);
  return recorder.takeLines();
}
