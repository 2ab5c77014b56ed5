/*
 * Follows CPU profiles through the panel: recordings made with the button, profiles that the
 * page's console starts and ends, and files saved and loaded. The tests play the backend by
 * answering its commands or reporting events, and read the outcome from the sidebar, the button
 * and the error messages. Where waiting matters, time is moved by hand: with fake timers for the
 * overdue message, and with a mocked performance.now for the moment from which a silent stop no
 * longer blocks.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { parseScript } from '../../debugger/testing.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { stopClock } from '../../foundation/testing.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { mutationsOf, type TestBackend } from '../../network/testing.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { ColorGenerator } from '../flame/color-generator.ts';
import { CPUFlameChartDataProvider } from '../flame/cpu-flame-chart-data.ts';
import type { CPUProfile } from '../model/cpu-profile.ts';
import { textOfProfile } from '../model/cpu-profile-text.ts';
import { MeasuredProfile } from '../model/measured-profile.ts';
import { ProfilesPanel } from '../profiles-panel.ts';
import { launcherButton, loadFile, showProfiles, sidebarRows, startProfilerModels } from '../testing.ts';
import { CPUProfileType } from './cpu-profile-type.ts';
import { profileOf } from './testing.ts';

/**
 * Two stacks: one ends in work below main, the other in main itself.
 */
const profile = profileOf(['main work', 'main']);

/**
 * Shows a panel whose only type is a new CPUProfileType. deleteBusy deletes the header that is
 * being recorded, stopped or loaded, as its sidebar item would, and throws when there is none.
 */
function showCPU() {
  const { panel, backend, types } = showProfiles(() => [new CPUProfileType()]);
  const deleteBusy = () => types[0].profileBeingRecorded()!.sidebarElement.ondelete();
  return { panel, backend, type: types[0], toggle: () => panel.toggleRecordButton(), deleteBusy };
}

/**
 * Commands that have been answered are gone from the list, so an empty one means that no command
 * is left waiting.
 */
const methodsOf = (backend: TestBackend) => backend.commands.map(command => command.method);

describe('a recording', () => {
  test('is a placeholder until the reply to its stop, and nothing starts meanwhile', () => {
    const { panel, backend, toggle } = showCPU();
    toggle();
    expect([sidebarRows(), Velsor.cpuProfilerModel.isRecordingProfile()]).toEqual([['Recording…'], true]);
    toggle();
    // The click before this one sent the stop. This one finds it unanswered for less than
    // longestWait, so canLoadFile refuses and no second start goes out.
    toggle();
    expect([methodsOf(backend), panel.recordButton.toggled]).toEqual([
      ['Profiler.start', 'Profiler.stop'],
      false,
    ]);
    // The start is never answered here: the reply to the stop is enough to complete the profile.
    backend.answer('Profiler.stop', { profile });
    expect([sidebarRows(), launcherButton()]).toEqual([['[Profile 1]'], null]);
  });

  test('ends with the connection, and the user reads why there is no profile', () => {
    const whenClosed = vi.spyOn(ScrutorBackend, 'whenClosed');
    onTestFinished(() => whenClosed.mockRestore());
    const { backend, toggle } = showCPU();
    toggle();
    // The button is not clicked a second time, so the stop that is answered next has to come from
    // these callbacks.
    for (const [close] of whenClosed.mock.calls) close();
    backend.answer('Profiler.stop', 'closed');
    expect(sidebarRows()).toEqual([]);
    expect(Velsor.showErrorMessage).toHaveBeenCalledExactlyOnceWith('No CPU profile was recorded: closed');
  });

  test('that was deleted does not hand its profile to the next one', () => {
    const { panel, backend, type, toggle, deleteBusy } = showCPU();
    toggle();
    // Deleting a running recording sends its stop first, so a start and a stop are now waiting for
    // their replies.
    deleteBusy();
    expect([panel.recordButton.toggled, panel.recordButton.title]).toEqual([false, 'Start CPU profiling.']);
    toggle();
    // Both replies belong to the deleted recording. The refusal is dropped because its header is
    // no longer the one being recorded, and the old profile because the type no longer holds that
    // header.
    backend.answer('Profiler.start', 'too late to matter');
    backend.answer('Profiler.stop', { profile: profileOf(['old']) });
    expect([sidebarRows(), panel.recordButton.toggled]).toEqual([['Recording…'], true]);
    toggle();
    backend.answer('Profiler.stop', { profile });
    // The deleted recording had taken uid 1, so this one has 2.
    expect(type.getProfile(2)!.protocolProfile()).toEqual(profile);
    expect(Velsor.showErrorMessage).not.toHaveBeenCalled();
  });

  test('whose profile is lost says so after ten seconds, and is kept when it comes after all', () => {
    // Only the timers are faked; performance.now runs on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const { backend, toggle } = showCPU();
    toggle();
    toggle();
    // Exactly the delay of the timer that stopRecordingProfile sets. It changes the texts of the
    // item and leaves the header in place.
    vi.advanceTimersByTime(10_000);
    expect(sidebarRows()).toEqual(['Profile 1: The phone has not answered.']);
    backend.answer('Profiler.stop', { profile });
    // The late reply still finds its header, and its title and empty subtitle replace the
    // complaint.
    expect(sidebarRows()).toEqual(['[Profile 1]']);
  });

  test('whose profile does not come for long makes room for the next, and is kept when it comes', () => {
    const { panel, backend, type, toggle } = showCPU();
    const now = vi.spyOn(performance, 'now').mockReturnValue(0);
    onTestFinished(() => now.mockRestore());
    toggle();
    toggle();
    // The stop was at 0, and canLoadFile wants strictly more than longestWait to have passed.
    now.mockReturnValue(longestWait + 1);
    const late = type.profileBeingRecorded();
    toggle();
    expect([sidebarRows(), panel.recordButton.toggled]).toEqual([['Recording…', 'Recording…'], true]);
    // The late header has its row in the sidebar, but until its profile comes it can't be shown
    // and isn't listed among the profiles.
    expect([panel._showProfile(late), type.getProfiles()]).toEqual([null, []]);
    // This answers the first stop. It completes the first header only, and the button stays on for
    // the recording that is still running.
    backend.answer('Profiler.stop', { profile });
    expect([type.getProfiles().map(({ title }) => title), panel.recordButton.toggled]).toEqual([
      ['Profile 1'],
      true,
    ]);
    toggle();
    backend.answer('Profiler.stop', { profile });
    expect(type.getProfiles().map(({ title }) => title)).toEqual(['Profile 1', 'Profile 2']);
  });

  test('whose profile does not come for long makes room for a file; a late refusal does not touch the next one', async () => {
    const { panel, backend, toggle } = showCPU();
    const now = vi.spyOn(performance, 'now').mockReturnValue(0);
    onTestFinished(() => now.mockRestore());
    toggle();
    now.mockReturnValue(longestWait + 1);
    // Refused although longestWait has passed, because a recording is still running and
    // canLoadFile looks at that first.
    loadFile('early.cpuprofile', JSON.stringify(profile));
    toggle();
    // The stop was sent at longestWait + 1, so longestWait + 2 have passed since then.
    now.mockReturnValue(2 * longestWait + 3);
    loadFile('kept.cpuprofile', JSON.stringify(profile));
    await expect.poll(sidebarRows).toEqual(['Recording…', expect.stringMatching(/kept.*Loaded/)]);
    toggle();
    // Before this there are three rows: the silent recording, the file and the new recording. The
    // refusal takes away only the first, and the button stays on.
    backend.answer('Profiler.stop', 'lost');
    expect([sidebarRows().length, panel.recordButton.toggled]).toEqual([2, true]);
  });

  test('sends no stop for a header that is stopping or loading', () => {
    const { backend, toggle, deleteBusy } = showCPU();
    toggle();
    toggle();
    deleteBusy();
    // Accepted at once, without waiting for longestWait, because deleting the stopping header has
    // left none in the making.
    loadFile('a.cpuprofile', JSON.stringify(profile));
    deleteBusy();
    expect([methodsOf(backend), sidebarRows()]).toEqual([['Profiler.start', 'Profiler.stop'], []]);
  });

  // The columns are the reply to the start and the reply to the stop. A string is an error, an
  // object a result, and without a stop reply the button is clicked only once.
  test.each<[string, object | string | undefined, object | string | undefined]>([
    ['start is refused', 'no', undefined],
    ['start and stop are refused', 'no', 'no'],
    ['stop is refused', {}, 'no'],
    ['stop brings no profile', {}, {}],
  ])('ends in one error and a free button when its %s', (_, startReply, stopReply) => {
    const { panel, backend, toggle } = showCPU();
    toggle();
    if (stopReply) toggle();
    backend.answer('Profiler.start', startReply);
    // When both are refused, the first refusal has already removed the header. The second then
    // finds it no longer held and reports nothing, which keeps it to one error.
    if (stopReply) backend.answer('Profiler.stop', stopReply);
    expect([sidebarRows(), launcherButton()!.textContent, methodsOf(backend)]).toEqual([[], 'Start', []]);
    expect([panel.recordButton.toggled, Velsor.cpuProfilerModel.isRecordingProfile()]).toEqual([
      false,
      false,
    ]);
    expect(Velsor.showErrorMessage).toHaveBeenCalledOnce();
    // The type has to be free again, or this click would start nothing.
    toggle();
    expect(sidebarRows()).toEqual(['Recording…']);
  });
});

describe("the page's own profiles", () => {
  const location = { scriptId: '7', lineNumber: 4, columnNumber: 2 };

  test('are told in the console at once, and wait for the panel in their order', () => {
    // There is no panel yet: the models alone have to keep what the page reports.
    const backend = startProfilerModels();
    const script = parseScript(backend, '7', 'http://shop.test/a.js');
    const source = parseScript(backend, '8', 'http://shop.test/src/a.ts').rawLocationToUILocation(90, 0);
    // From now on each position in a.js leads to a.ts, which the console message must not follow.
    script.pushSourceMapping({ rawLocationToUILocation: () => source, uiLocationToRawLocation: () => null });
    const withPanel = vi.spyOn(Velsor.scrutorView, 'withPanel');
    for (const id of ['x', 'y']) backend.report('Profiler.consoleProfileStarted', { id, location });
    // This id was never reported as started, yet its profile and its own title are kept.
    backend.report('Profiler.consoleProfileFinished', { id: 'named', location, profile, title: 'a#b' });
    for (const id of ['y', 'unseen'])
      backend.report('Profiler.consoleProfileFinished', { id, location, profile });
    // Something that is no profile gets no message and takes no number.
    backend.report('Profiler.consoleProfileFinished', { id: 'x', location, profile: {} });

    const { messages } = Velsor.console;
    // The number after the last # is the uid, given in the order of finishing. So y, started
    // second and finished second, has 2, while x started first and gets none.
    expect(messages.map(({ type, message }) => `${type} ${message}`)).toEqual([
      'profile Profile 1',
      'profile Profile 2',
      'profileEnd a#b#1',
      'profileEnd Profile 2#2',
      'profileEnd Profile 3#3',
    ]);
    expect(messages[0]).toMatchObject({ url: 'http://shop.test/a.js', line: 5, column: 3 });
    expect(withPanel).toHaveBeenCalledWith('profiles', expect.any(Function));

    const type = new CPUProfileType();
    // With the panel ready the type becomes the model's delegate and receives the three profiles
    // that finished before.
    const panel = new ProfilesPanel([type]);
    panel.toggleRecordButton();
    expect(type.getProfiles().map(header => header.title)).toEqual(['a#b', 'Profile 2', 'Profile 3']);
    // The button and the console draw from the same numbers, and 1 to 3 are taken.
    expect(type.profileBeingRecorded()!.uid).toBe(4);
    expect(panel.showProfile('CPU', '2')!.profile.title).toBe('Profile 2');
    expect([panel.showProfile('CPU', '9'), panel.showProfile('NONE', '1')]).toEqual([null, null]);
  });

  test('throw nowhere and give numbers, whatever their members are', () => {
    stopClock();
    const backend = startProfilerModels();
    const times: number[] = [];
    // Does the same reckoning as a view would, so that a bad member which gets past the model
    // shows up as a throw or a bad number.
    Velsor.cpuProfilerModel.setDelegate({
      consoleProfileFinished({ profile }) {
        const measured = new MeasuredProfile(profile);
        const chart = new CPUFlameChartDataProvider(measured).timelineData(new ColorGenerator());
        times.push(
          ...measured.nodes.flatMap(node => [node.selfTime, node.totalTime]),
          ...(chart?.entryTotalTimes ?? []),
        );
      },
    });
    for (const params of mutationsOf({ id: 'x', location, title: 't', profile: profileOf(['main']) })) {
      backend.report('Profiler.consoleProfileStarted', params as object);
      backend.report('Profiler.consoleProfileFinished', params as object);
    }
    // Without this, a model that refused each variant would leave the list empty and the next
    // check would prove nothing.
    expect(times.length).toBeGreaterThan(100);
    // Written as a negation so that NaN is caught too, which a test for time < 0 would let pass.
    expect(times.filter(time => !(time >= 0))).toEqual([]);
  });
});

describe('files', () => {
  test('hold the record as it came, under the name of the first save', () => {
    const { backend, type, toggle } = showCPU();
    toggle();
    toggle();
    backend.answer('Profiler.stop', { profile });
    let text = '';
    const closed: string[] = [];
    const { fileManager } = Velsor;
    // Accepts at once, as if the user had agreed in the dialog.
    fileManager.save = (_name, _text, _ask, accepted) => accepted?.(true);
    // Reports each piece as written within the call, so the whole text is there when saveToFile
    // returns.
    fileManager.append = (name, piece) => {
      text += piece;
      fileManager.appendedToURL(name);
    };
    fileManager.close = name => closed.push(name);
    onTestFinished(() => void vi.useRealTimers());
    for (const minute of [4, 5]) {
      vi.setSystemTime(new Date(2031, 0, 2, 3, minute));
      text = '';
      type.getProfile(1)!.saveToFile();
      expect(JSON.parse(text)).toEqual(profile);
    }
    // The second save came a minute later, at 03:05, but reuses the name chosen at 03:04.
    expect(closed).toEqual(new Array(2).fill('CPU-20310102T030400.cpuprofile'));
  });

  test('are written in pieces, with stacks of any depth and members of any kind', () => {
    // Ten thousand frames would be too deep for code that calls itself per level. A quote takes
    // two characters in JSON, so their addresses alone come to 10,000 × 200 = 2 million
    // characters, more than one piece may hold.
    const long = profileOf(['main work', 'deep '.repeat(10_000)], { deep: { url: '"'.repeat(100) } });
    // Children that are no nodes, and a children member that is no list, have to be written just
    // as they are.
    const shallow = { id: 1, children: [null, 7, 'text', [], {}, { children: 'none' }, { children: [] }] };
    const [pieces, [text]] = [long, { ...profile, head: shallow }].map(record => [
      ...textOfProfile(record as CPUProfile),
    ]);
    expect(Math.max(...pieces.map(piece => piece.length))).toBeLessThan(1_001_000);
    const nodesOf = (record: CPUProfile) =>
      new MeasuredProfile(record).nodes.map(({ depth, functionName, url }) => [depth, functionName, url]);
    // Compares the measured nodes instead of the records, so the check itself does not have to go
    // down through the nested objects.
    expect(nodesOf(JSON.parse(pieces.join('')))).toEqual(nodesOf(long));
    expect(JSON.parse(text).head).toEqual(shallow);
  });

  test('are loaded, and then not offered for saving', async () => {
    const { type } = showCPU();
    loadFile('a.cpuprofile', JSON.stringify(profile));
    // Nothing has been read at this point, so the size is 0.
    expect(sidebarRows()).toEqual(['a: Loading… 0\u2009B *']);
    await expect.poll(sidebarRows).toEqual(['a: Loaded']);
    expect(type.getProfiles()[0].canSaveToFile()).toBe(false);
  });

  // The first two fail in JSON.parse, being empty or cut short. The other three are valid JSON,
  // but isCPUProfile refuses them.
  test.each(['', '{"head":', '[]', '{"head":{}}', '{"head":[],"startTime":0,"endTime":1}'])(
    'fail to load with %j in them',
    async text => {
      const { toggle } = showCPU();
      loadFile('a.cpuprofile', text);
      await expect.poll(sidebarRows).toEqual(['a: Failed to load.']);
      expect(Velsor.showErrorMessage).toHaveBeenCalledOnce();
      // A failed file must not keep the type busy, so a recording can start right after it.
      toggle();
      expect(sidebarRows()).toContain('Recording…');
    },
  );
});
