/*
 * Drives the overlay controller with a real split view, navigator and editor in a box 400 pixels
 * wide. A state is read from the button's title, whether the navigator is showing, and the
 * editor's width. The tests move between three of them: pinned beside the editor, gone, and laid
 * over it.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../../foundation/settings/settings.ts';
import { installFocusTracking } from '../../ui/input/focus.ts';
import { SidebarView } from '../../ui/view/sidebar/sidebar-view.ts';
import { View } from '../../ui/view/view.ts';
import { startWorkspaceWithFolder } from '../../workspace/testing.ts';
import { NavigatorOverlayController } from './navigator-overlay-controller.ts';
import { SourcesNavigator } from './sources-navigator.ts';
import { rowTitled, showInBox } from './testing.ts';

installFocusTracking();

const hidden = settings.createSetting('navigatorHidden', false);
const wasOnceHidden = settings.createSetting('navigatorWasOnceHidden', false);

async function layOut(isHidden: boolean) {
  // Both settings are shared by all the tests here, so each layout sets them anew, before the
  // controller is built.
  hidden.set(isHidden);
  wasOnceHidden.set(false);
  const { project } = await startWorkspaceWithFolder({ 'a.js': '' });
  const file = project.uiSourceCode('a.js')!;
  const split = new SidebarView('Start', undefined, 225);
  const navigator = new SourcesNavigator();
  navigator.addUISourceCode(file);
  // The tests click this row and rename the file in it, so it has to be there first.
  navigator.revealUISourceCode(file);
  navigator.view.show(split.sidebarElement);
  const editor = new View();
  editor.element.classList.add('fill');
  // Lets the plain element take the focus, which the tests expect there after the navigator has
  // gone.
  editor.element.tabIndex = 0;
  editor.show(split.mainElement);
  const controller = new NavigatorOverlayController(split, navigator.view, editor);
  showInBox(split, 400);
  const button = document.querySelector<HTMLElement>('.navigator-show-hide-button')!;
  const state = () => [button.title, navigator.view.isShowing(), editor.element.offsetWidth];
  return { controller, navigator, editor, file, button, state };
}

/**
 * In the order of state(). The title names what the next click will do, not what is the case now.
 */
const pinned = ['Hide navigator', true, 174];
const gone = ['Show navigator', false, 400];
const overlaid = ['Pin navigator', true, 400];

test('the button hides the navigator, lays it over the editor, and pins it again', async () => {
  const { controller, editor, button, state } = await layOut(false);
  // With the navigator pinned, asking for the overlay changes nothing.
  controller.showNavigatorOverlay();
  expect(state()).toEqual(pinned);
  await userEvent.click(button);
  expect([...state(), hidden.get(), document.activeElement]).toEqual([...gone, true, editor.element]);
  await userEvent.click(button);
  expect([...state(), controller.isNavigatorHidden(), controller.isNavigatorPinned()]).toEqual([
    ...overlaid,
    false,
    false,
  ]);
  await userEvent.click(button);
  // Pinning takes back the hidden setting, but the note that the navigator was once hidden stays.
  expect([...state(), hidden.get(), wasOnceHidden.get()]).toEqual([...pinned, false, true]);
  // The same press would close an overlay; a pinned navigator stays.
  await userEvent.click(editor.element);
  expect(state()).toEqual(pinned);
});

test('Esc and a press outside close the overlay; a press inside and Esc in a name do not', async () => {
  const { controller, navigator, editor, file, state } = await layOut(true);
  controller.showNavigatorOverlay();
  await userEvent.click(rowTitled('a.js'));
  navigator.rename(file);
  // The first Esc only ends the renaming, and it takes a second one to close the overlay.
  await userEvent.keyboard('{Escape}');
  expect(state()).toEqual(overlaid);
  await userEvent.keyboard('{Escape}');
  expect(state()).toEqual(gone);

  controller.showNavigatorOverlay();
  navigator.rename(file, () => controller.hideNavigatorOverlay());
  // The press lands right of the overlay. It also ends the renaming, whose callback hides the
  // overlay as well, and the focus must still end up in the editor.
  await userEvent.click(editor.element, { position: { x: 380, y: 100 } });
  expect([...state(), document.activeElement]).toEqual([...gone, editor.element]);
});

test('the overlay opens with the panel only for a user who has never hidden the navigator', async () => {
  const { controller, state } = await layOut(true);
  vi.useFakeTimers();
  const showPanel = () => {
    controller.hideNavigatorOverlay();
    controller.wasShown();
    vi.runAllTimers();
    return state();
  };
  // Twice, because closing the overlay must not count as having hidden the navigator: the second
  // showing opens it again.
  expect([showPanel(), showPanel()]).toEqual([overlaid, overlaid]);
  wasOnceHidden.set(true);
  expect(showPanel()).toEqual(gone);
  vi.useRealTimers();
});
