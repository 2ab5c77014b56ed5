/*
 * Drives a `ProfilesPanel` through clicks, keys, menus and file loads, with a minimal kind of
 * profile in place of a real one, and compares what the page then shows as text. `showNotes` sets
 * up a panel with two such types; `type.add` or `loadFile` puts headers into it, and `sidebarRows`
 * and `shown` read back the list and the view area. In the rows, brackets mark the selected item
 * and " *" a header that is still waiting. Loads never end by themselves here: a test ends them
 * with `completeProfile`, `failRead` or `failLoad`. The last test needs no rows and watches only
 * the commands that reach the backend.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { settings } from '../foundation/settings/settings.ts';
import { Velsor } from '../foundation/velsor.ts';
import { openMenu } from '../ui/menu/testing.ts';
import { View } from '../ui/view/view.ts';
import { ProfileHeader } from './profile-header.ts';
import { ProfileType } from './profile-type.ts';
import type { ProfileView } from './profile-view.ts';
import { ProfilesPanel } from './profiles-panel.ts';
import { ProfileSidebarTreeElement } from './sidebar/sidebar-items.ts';
import {
  chooseType,
  launcherButton,
  loadFile,
  showProfiles,
  sidebarRows,
  startProfilerModels,
} from './testing.ts';

class Note extends ProfileHeader {
  /**
   * Counts the calls of `_abortLoad`, which `failLoad` and `dispose` both make.
   */
  readonly aborted = vi.fn();

  override createSidebarTreeElement() {
    return new ProfileSidebarTreeElement(this, 'profile-sidebar-tree-item');
  }

  override createView(): ProfileView {
    // `view()` keeps what this returns, so a uid is listed once for as long as its view is not
    // disposed of. A test can thus tell whether a profile was opened even briefly.
    (this.profileType() as NoteType).opened.push(this.uid);
    const view = Object.assign(new View(), { profile: this, dispose: vi.fn() });
    view.element.textContent = `note ${this.uid}`;
    return view;
  }

  override loadFromFile(): void {
    // Only marks the item as waiting. The header stays the type's `_profileBeingRecorded` until
    // the test completes or fails it.
    this.sidebarElement.wait = true;
  }

  protected override _abortLoad(): void {
    this.aborted();
  }
}

class NoteType extends ProfileType<Note> {
  /** The uids for which a view was made. */
  readonly opened: unknown[] = [];
  /**
   * Each type counts for itself and from 1, so the first note added is "note 1". Notes from files
   * do not use this count: `setFromFile` gives them a text as uid.
   */
  private _count = 0;

  constructor(id = 'NOTE') {
    super(id, id);
  }

  override fileExtension(): string {
    return '.note';
  }

  override get buttonTooltip(): string {
    return `${this.id} ${this.isRecording ? 'stop' : 'start'}`;
  }

  override buttonClicked(): boolean {
    this.isRecording = !this.isRecording;
    return this.isRecording;
  }

  override createProfileLoadedFromFile(title: string): Note {
    return new Note(this, title);
  }

  add(title: string, { isPlaceholder = false } = {}): Note {
    const note = new Note(this, title, ++this._count);
    // Has to come before `addProfile`, which takes a header for unfinished only if it is the one
    // being recorded at that moment. The other way round, the note would count as finished.
    if (isPlaceholder) this._profileBeingRecorded = note;
    this.addProfile(note);
    return note;
  }
}

function showNotes() {
  const { types, ...rest } = showProfiles(() => [new NoteType(), new NoteType('OTHER')]);
  return { ...rest, type: types[0], other: types[1] };
}

/**
 * The launcher's button is there only while no profile is open; otherwise the view area holds the
 * text from `createView`, such as "note 1".
 */
const shown = () => (launcherButton() ? 'launcher' : document.getElementById('profile-views')!.textContent);

describe('the launcher', () => {
  test('shares one state with the record button and its key, and locks the choice under a recording', () => {
    const { panel, type } = showNotes();
    chooseType('OTHER');
    const state = () => [
      launcherButton()!.textContent,
      panel.recordButton.toggled,
      panel.recordButton.title,
      document.querySelectorAll('.profile-launcher-view input:disabled').length,
    ];
    expect(state()).toEqual(['Start', false, 'OTHER start', 0]);
    launcherButton()!.click();
    expect(state()).toEqual(['Stop', true, 'OTHER stop', 2]);
    // A type that is not the selected one has no say in the button.
    panel.profileBeingRecordedRemoved(type);
    expect(state()).toEqual(['Stop', true, 'OTHER stop', 2]);
    // The key has to end the recording that the click has started, as a second click would.
    panel.handleShortcut(new KeyboardEvent('keydown', { key: 'e', code: 'KeyE', ctrlKey: true }));
    expect(state()).toEqual(['Start', false, 'OTHER start', 0]);
  });

  test('follows a type that becomes instant or is switched off', () => {
    const { type } = showNotes();
    // Replaces the methods on this one instance. Nothing hears of that by itself, so the event in
    // the next step is what makes the launcher read them again.
    Object.assign(type, { isInstantProfile: () => true, isEnabled: () => false });
    type.dispatchEventToListeners('view-updated');
    expect([launcherButton()!.textContent, launcherButton()!.disabled]).toEqual(['Take Snapshot', true]);
  });

  test('restores the choice; one that is not offered stays stored', () => {
    showNotes();
    chooseType('OTHER');
    // These panels get new type instances, so the choice can only be found again by its id.
    expect(new ProfilesPanel([new NoteType(), new NoteType('OTHER')]).recordButton.title).toBe('OTHER start');
    // "OTHER" is not offered here and the first type steps in, but this must not overwrite the
    // setting, which is read below.
    expect(new ProfilesPanel([new NoteType(), new NoteType('THIRD')]).recordButton.title).toBe('NOTE start');
    expect(settings.createSetting('selectedProfileType', '').get()).toBe('OTHER');
  });
});

describe('the sidebar', () => {
  test('groups finished profiles of one title as runs, which are never renumbered', () => {
    const { type } = showNotes();
    // The uids are 1 for the first "a", 2 for "b" and 3 for the second "a"; the third gets 4.
    const [first, , second] = [type.add('a'), type.add('b'), type.add('a')];
    const third = type.add('a');
    // Unfinished, so it keeps a row of its own at the end although its title is that of the group.
    type.add('a', { isPlaceholder: true });
    expect(sidebarRows()).toEqual(['a', '  [Run 1]', '  Run 2', '  Run 3', 'b', 'a']);

    // The parent is the group's item. Selecting it opens the latest run, here uid 4.
    first.sidebarElement.parent!.select();
    expect(shown()).toBe(`note ${third.uid}`);
    second.sidebarElement.ondelete();
    // Runs 1 and 3 are left, and the new one is the third of the group, so it is called "Run 3" as
    // well: numbers may repeat, but a run keeps the one it has.
    const fourth = type.add('a');
    expect(sidebarRows()).toEqual(['a', '  Run 1', '  [Run 3]', '  Run 3', 'b', 'a']);

    // With one run left the group dissolves into a plain row, and the view falls back to note 1.
    // The next "a" brings the group back without moving the selection.
    fourth.sidebarElement.ondelete();
    third.sidebarElement.ondelete();
    expect([sidebarRows(), shown()]).toEqual([['[a]', 'b', 'a'], 'note 1']);
    type.add('a');
    expect(sidebarRows()).toEqual(['a', '  [Run 1]', '  Run 2', 'b', 'a']);
  });

  test('shows a neighbour in place of a deleted profile, and the launcher after the last', () => {
    const { type } = showNotes();
    const notes = ['a', 'b', 'c'].map(title => type.add(title));
    // The view exists without a selection by the test, because the first note opens as it arrives.
    const view = notes[0].existingView()!;
    notes[0].sidebarElement.ondelete();
    expect(view.dispose).toHaveBeenCalledOnce();
    expect(shown()).toBe('note 2');
    // The first note's place was taken by the one after it; the last one's has to go to the one
    // before it.
    notes[2].sidebarElement.select();
    openMenu(notes[2].sidebarElement.titleElement).choose('Delete');
    expect(shown()).toBe('note 2');
    notes[1].sidebarElement.ondelete();
    expect([shown(), type.treeElement.hidden]).toEqual(['launcher', true]);
  });

  test('spares a profile that comes in place of the chosen one as Delete is pressed', async () => {
    // The clock stands at 0 until the test moves it, so everything before that happens in the same
    // instant, however slow the browser is.
    const now = vi.spyOn(performance, 'now').mockReturnValue(0);
    onTestFinished(() => now.mockRestore());
    const { panel, type } = showNotes();
    const notes = ['a', 'b', 'c'].map(title => type.add(title));
    await userEvent.click(notes[0].sidebarElement.titleElement);
    // Puts "b" on screen without the user having chosen it. The Delete that follows at once was
    // meant for "a", so no row may go.
    panel._showProfile(notes[1]);
    await userEvent.keyboard('{Delete}');
    expect(sidebarRows()).toEqual(['a', '[b]', 'c']);
    // A click makes "b" the user's own choice, and the same key now deletes it with no time
    // passed.
    await userEvent.click(notes[1].sidebarElement.titleElement);
    await userEvent.keyboard('{Delete}');
    expect(sidebarRows()).toEqual(['[a]', 'c']);
    panel._showProfile(notes[2]);
    // "c" was not clicked either, but after a second on screen it counts as what the user means.
    now.mockReturnValue(1000);
    await userEvent.keyboard('{Delete}');
    expect(sidebarRows()).toEqual(['[a]']);
  });

  test('leaves no deleted view on screen beside a placeholder', () => {
    const { type } = showNotes();
    const note = type.add('a');
    // Becomes the neighbour that gets selected, but has no view to show: `hasTemporaryView` is
    // false for this type. The launcher must then replace the deleted note's view.
    type.add('Recording…', { isPlaceholder: true });
    note.sidebarElement.ondelete();
    expect([sidebarRows(), shown()]).toEqual([['[Recording…]'], 'launcher']);
  });

  test.each(['the button', 'the type'])('is cleared by %s without opening a profile on the way', by => {
    const { panel, backend, type } = showNotes();
    // The two of title "c" form a group, so that clearing has to deal with one, too.
    for (const title of ['a', 'b', 'c', 'c']) type.add(title);
    if (by === 'the type') type._reset();
    else panel.clearResultsButton.element.click();
    // Only note 1 was ever opened, when it arrived. Removing the notes one after another with
    // neighbours stepping in would have added more uids.
    expect([type.opened, sidebarRows(), shown(), type.getProfiles()]).toEqual([[1], [], 'launcher', []]);
    expect(backend.sent('HeapProfiler.clearProfiles')).toHaveLength(by === 'the type' ? 0 : 1);
  });

  test('takes the focus from nobody outside the panel when a profile arrives', () => {
    const { type } = showNotes();
    const prompt = document.body.appendChild(document.createElement('input'));
    prompt.focus();
    type.add('a');
    expect([shown(), document.activeElement]).toEqual(['note 1', prompt]);
    prompt.remove();
  });

  test('has menus', () => {
    const { panel, type } = showNotes();
    const note = type.add('a');
    expect(openMenu(note.sidebarElement.titleElement).labels).toEqual(['Load…', 'Delete']);
    // The menu is built anew at each opening, so the changed answer adds "Save…".
    note.canSaveToFile = () => true;
    expect(openMenu(note.sidebarElement.titleElement).labels).toEqual(['Load…', 'Save…', 'Delete']);
    expect(openMenu(type.treeElement.listItemElement!).labels).toEqual(['Load…']);
    expect(openMenu(panel.sidebarTreeElement!.parentElement!).labels).toEqual(['Load…']);
    const view = note.existingView()!;
    // A view that fills the menu itself gets it alone, without the panel's "Load…".
    view.populateContextMenu = menu => menu.appendItem('Own', () => {});
    expect(openMenu(view.element).labels).toEqual(['Own']);
  });
});

describe('files', () => {
  test('go to the first type with their extension, one at a time', () => {
    const { type } = showNotes();
    // Refused, since the extension is compared with its case. The message names ".note" twice
    // because both types have it.
    loadFile('a.NOTE', '');
    // Only the last extension is cut off, which leaves "a.note" as the title. The load stays open,
    // so the next file is turned away.
    loadFile('a.note.note', '');
    loadFile('b.note', '');
    expect(vi.mocked(Velsor.showErrorMessage).mock.calls).toEqual([
      ["Can't load file. Only files with extensions '.note', '.note' can be loaded."],
      ["Can't load profile when other profile is recording."],
    ]);
    expect(sidebarRows()).toEqual(['a.note *']);
    // The number comes from a counter that all headers share, so it depends on the tests that ran
    // before.
    expect(type.profileBeingRecorded()!.uid).toMatch(/^From file #\d+$/);
    expect(type.getProfiles()).toEqual([]);
  });

  test.each([true, false])('open at the end of the load if they are selected by then: %s', isSelected => {
    const { type } = showNotes();
    loadFile('a.note', '');
    const note = type.profileBeingRecorded()!;
    // Selecting an unfinished header leaves the launcher in place; it is `completeProfile` that
    // opens it.
    if (isSelected) note.sidebarElement.select();
    expect(shown()).toBe('launcher');
    type.completeProfile(note);
    expect(shown()).toBe(isSelected ? `note ${note.uid}` : 'launcher');
  });

  test.each([
    ['NotFoundError', "'a.note' not found."],
    ['NotReadableError', "'a.note' is not readable"],
    ['SecurityError', "'a.note' error SecurityError"],
    ['AbortError', 'Failed to load.'],
  ])('that fail with %s stay listed, open nothing and leave the type free', (name, subtitle) => {
    const { type } = showNotes();
    loadFile('a.note', '');
    const note = type.profileBeingRecorded()!;
    // The error's name picks the subtitle, and its message becomes the reason told to the user.
    // For "AbortError" the subtitle is undefined, so the default of `failLoad` applies.
    note.failRead('a.note', new DOMException('why', name));
    // Has no effect, since the header has failed already: one message and one abort are expected
    // below.
    note.failLoad('a second reason');
    note.sidebarElement.select();
    expect([sidebarRows(), shown()]).toEqual([[`[a: ${subtitle}]`], 'launcher']);
    expect([type.profileBeingRecorded(), type.getProfiles()]).toEqual([null, []]);
    expect(note.aborted).toHaveBeenCalledOnce();
    expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith("Failed to load 'a': why");
  });

  test('a load that fails behind an open view takes that away; one that fails after its deletion says nothing', () => {
    const { type } = showNotes();
    const changed = vi.fn();
    const [open, deleted] = [type.add('a'), type.add('b')];
    type.addEventListener('profiles-changed', changed);
    open.failLoad('why');
    deleted.sidebarElement.ondelete();
    // The type no longer holds the header, so `failLoad` returns before it changes or reports
    // anything.
    deleted.failLoad('late');
    expect(shown()).toBe('launcher');
    // Once from `completeProfile` for the failed note and once from `removeProfile` for the
    // deleted one.
    expect(changed).toHaveBeenCalledTimes(2);
    expect(Velsor.showErrorMessage).toHaveBeenCalledOnce();
  });
});

test('a refused sampling interval is told only when the user has changed it, and asked for again by the next recording', () => {
  const backend = startProfilerModels();
  new ProfilesPanel([new NoteType()]);
  expect(backend.sent('Profiler.setSamplingInterval')[0].params).toEqual({ interval: 1000 });
  // The panel has asked for this interval by itself while being constructed, so its refusal stays
  // silent.
  backend.answer('Profiler.setSamplingInterval', 'no');
  expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
  settings.highResolutionCpuProfiling.set(true);
  expect(backend.sent('Profiler.setSamplingInterval')[0].params).toEqual({ interval: 100 });
  backend.answer('Profiler.setSamplingInterval', 'no');
  expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith('no');

  // The panels of other tests have heard of the change, too.
  backend.commands.length = 0;
  // The last request was refused, so the start of a recording has to send the interval again.
  Velsor.cpuProfilerModel.setRecording(true);
  expect(backend.sent('Profiler.setSamplingInterval')[0].params).toEqual({ interval: 100 });
  backend.answer('Profiler.setSamplingInterval', {});
  // The backend has accepted the interval by now, so another start sends nothing.
  Velsor.cpuProfilerModel.setRecording(true);
  expect(backend.sent('Profiler.setSamplingInterval')).toEqual([]);
});
