/*
 * Checks that calls about extensions wait in a queue until `loadCompleted` runs it, and go
 * straight through afterwards.
 */
import { expect, test } from 'vitest';
import type { ExtensionDescriptor, ExtensionServer } from '../extensions/extension-server.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorFrontendAPI } from './frontend-api.ts';

test('what a host says about extensions before start-up is heard at its end, in order and once', () => {
  ScrutorFrontendAPI.setInspectedTabId(17);
  ScrutorFrontendAPI.addExtensions([{ startPage: 'ext://a/', name: 'early' }]);

  const added: unknown[] = [];
  const addExtensions = ([{ name }]: ExtensionDescriptor[]) =>
    added.push([name, Velsor.extensionServer.inspectedTabId]);
  // Set only now: the waiting calls look the server up when they run, not when they are made.
  Velsor.extensionServer = { addExtensions } as unknown as ExtensionServer;
  ScrutorFrontendAPI.loadCompleted();
  ScrutorFrontendAPI.addExtensions([{ startPage: 'ext://b/', name: 'late' }]);
  expect(added).toEqual([
    ['early', 17],
    ['late', 17],
  ]);
});
