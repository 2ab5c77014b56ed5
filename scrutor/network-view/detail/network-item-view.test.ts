import { beforeEach, expect, test } from 'vitest';
import { settings } from '../../foundation/settings/settings.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { startModels } from '../../network/testing.ts';
import { NetworkItemView } from './network-item-view.ts';
import { requestWith, showAlone } from './testing.ts';

beforeEach(() => {
  startModels();
  settings.resourceViewTab.set('preview');
});

test('opens on the tab that the user chose last, as far as the request has it', () => {
  const socket = { type: resourceTypes.WebSocket };
  expect(showAlone(new NetworkItemView(requestWith())).selectedTabId).toBe('preview');
  expect(showAlone(new NetworkItemView(requestWith(socket))).selectedTabId).toBe('headers');

  const view = showAlone(new NetworkItemView(requestWith(socket)));
  view.selectTab('timing');
  expect(settings.resourceViewTab.get()).toBe('preview');
  view.element.querySelector('#tab-frames')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(settings.resourceViewTab.get()).toBe('frames');

  const { element } = view;
  const parent = element.parentElement!;
  view.detach();
  view.show(parent);
  expect(view.selectedTabId).toBe('frames');
  expect(showAlone(new NetworkItemView(requestWith())).selectedTabId).toBe('headers');
  expect(settings.resourceViewTab.get()).toBe('frames');
});
