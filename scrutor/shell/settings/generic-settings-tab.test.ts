/*
 * Drives one General page against a fake backend and compares its boxes with the settings behind
 * them. The page, the settings and the registry of link handlers are made once and shared, so what
 * one test stores is still there for the next. Backend and registry have to exist before the page,
 * whose constructor asks for the script status and subscribes to the registry.
 */
import { expect, test } from 'vitest';
import type { ExtensionServer } from '../../extensions/extension-server.ts';
import { settings } from '../../foundation/settings/settings.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { TestBackend } from '../../network/testing.ts';
import { HandlerRegistry } from '../../ui/link/handler-registry.ts';
import { GenericSettingsTab } from './generic-settings-tab.ts';

settings.javaScriptDisabled.set(false);
settings.monitoringXHREnabled.set(false);
const backend = new TestBackend();
const linkHandlers = new HandlerRegistry(settings.createSetting('test-handler', 'auto'));
linkHandlers.registerHandler('auto', () => false);
Velsor.openAnchorLocationRegistry = linkHandlers;
const tab = new GenericSettingsTab();
const boxNamed = (name: string) => tab.element.querySelector<HTMLInputElement>(`input[name="${name}"]`)!;

test('the box for scripts shows what the backend says, whatever is stored', () => {
  const box = boxNamed('Disable JavaScript');
  const state = () => [box.checked, box.disabled];
  backend.answer('Page.getScriptExecutionStatus', { result: 'forbidden' });
  expect([state(), settings.javaScriptDisabled.get()]).toEqual([[true, true], false]);

  settings.javaScriptDisabled.set(true);
  // The status is not asked for again yet: that waits for the reply to the switch.
  expect(backend.commands.map(({ method, params }) => [method, params])).toEqual([
    ['Page.setScriptExecutionDisabled', { value: true }],
  ]);
  // Even after a refusal the status is asked for, and the box follows it: unticked, although the
  // setting holds true.
  backend.answer('Page.setScriptExecutionDisabled', 'refused');
  backend.answer('Page.getScriptExecutionStatus', { result: 'allowed' });
  expect(state()).toEqual([false, false]);

  // The box is unticked while the setting is already true, so this click stores the same value
  // again.
  box.click();
  backend.answer('Page.setScriptExecutionDisabled');
  // Without a status the box keeps the tick that the click gave it.
  backend.answer('Page.getScriptExecutionStatus', 'no page');
  expect(state()).toEqual([true, false]);
});

test('boxes follow what other controls store', () => {
  const box = boxNamed('Log XMLHttpRequests');
  settings.monitoringXHREnabled.set(true);
  expect(box.checked).toBe(true);
  box.click();
  expect(settings.monitoringXHREnabled.get()).toBe(false);
});

test('who opens links is a question once there are extensions', () => {
  const options = () => [...tab.element.querySelectorAll<HTMLOptionElement>('fieldset option')];
  expect(options()).toEqual([]);
  // This alone announces nothing. The first handler registered below brings the section, and the
  // second must then show up in a list that already exists.
  Velsor.extensionServer = { hasExtensions: () => true } as ExtensionServer;
  for (const name of ['first', 'second']) linkHandlers.registerHandler(name, () => true);
  expect(options().map(({ text }) => text)).toEqual(['auto', 'first', 'second']);
});

test('reloading generated sheets can be chosen only with their source maps', () => {
  // The selector also matches a box inside a disabled fieldset, whose own disabled property stays
  // false.
  const isOffered = () => !boxNamed('Auto-reload generated CSS').matches(':disabled');
  boxNamed('Enable CSS source maps').click();
  expect(isOffered()).toBe(false);
  boxNamed('Enable CSS source maps').click();
  expect(isOffered()).toBe(true);
});
