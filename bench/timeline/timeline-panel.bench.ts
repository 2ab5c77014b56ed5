/*
 * Records 50 and then 50,000 scripted tasks in a Timeline panel of its own each time, and puts
 * both runs through the same steps: switching modes, typing, moving about at the end of the list
 * and receiving more tasks. A Scene collects the figures by name, and the names join the two runs
 * into rows. A figure without a limit of its own must not exceed that of the small run. The steps
 * build on each other, so their order matters.
 */
import type { Browser, CDPSession, Page } from 'playwright';
import { ScriptedPhone } from '../../tests/scripted-phone.ts';
import { longestOf, observe, taskTime } from '../page-meters.ts';
import type { Row, Stage } from '../scene.ts';
import { bigTask, bigTaskCount, recordCount, smallTaskCount } from './big-recording.ts';

const modes = ['Events', 'Frames', 'Memory'] as const;
/**
 * In the stream, on top of the tasks already recorded.
 */
const tasksPerSecond = 500;
/** How long each mode is watched, in milliseconds. */
const watched = 4000;

/** Figures by what they tell, each with the most that is promised; none where the baseline is the limit. */
type Figures = Map<string, { value: number; unit: string; limit?: number }>;

/** The built Timeline panel with its window over a long recording. */
export default async function timelinePanel({ browser }: Stage): Promise<Row[]> {
  const small = await measure(browser, smallTaskCount);
  const big = await measure(browser, bigTaskCount);
  return [...big].map(([what, { value, unit, limit }]) => {
    // Both runs note the same names, so the small one has a match for each. A name that contained
    // the task count would break this.
    const baseline = small.get(what)!.value;
    // The way through Number drops a zero after the point: 16.04 becomes 16, while 16.27 becomes
    // 16.3.
    const text = (figure: number) => `${Number(figure.toFixed(1))} ${unit}`;
    return {
      what: `50,000 tasks: ${what}`,
      measured: text(value),
      baseline: `${text(baseline)} with ${smallTaskCount}`,
      promise: limit ? `at most ${text(limit)}` : 'no more than the baseline',
      kept: value <= (limit ?? baseline),
    };
  });
}

async function measure(browser: Browser, count: number): Promise<Figures> {
  const phone = new ScriptedPhone();
  // The reply has to be ready before the panel asks for it, which it does when recording starts.
  phone.reply('Timeline.start', { result: {} });
  await phone.start();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  try {
    await page.goto(`http://127.0.0.1:${phone.port}/scrutor.html?page=1`);
    const scene = new Scene(phone, page, await page.context().newCDPSession(page));
    await scene.record(count);
    await scene.rebuild();
    await scene.type();
    await scene.moveAtTheEnd();
    // Last, because it adds tasks, and the steps before it are meant for the recorded number.
    await scene.stream();
    return scene.figures;
  } finally {
    await page.close();
    await phone.stop();
  }
}

class Scene {
  readonly figures: Figures = new Map();
  /**
   * Counts on from the recording into the stream, so that the times of the tasks keep rising:
   * after 50,000 tasks, the next one is number 50,000 and starts 16 ms after the one before.
   */
  #nextTask = 0;

  constructor(
    private readonly phone: ScriptedPhone,
    private readonly page: Page,
    private readonly session: CDPSession,
  ) {}

  /** The recording goes on afterwards, with nothing more to record. */
  async record(count: number): Promise<void> {
    // Durations are then the thread's own running time, so the pauses between steps add nothing to
    // them.
    await this.session.send('Performance.enable', { timeDomain: 'threadTicks' });
    await this.page.click('#tab-timeline');
    await this.#find('.record-profile-status-bar-item').click();
    // Nothing is sent before the button shows that recording is on.
    await this.#find('.record-profile-status-bar-item.toggled-on').waitFor();
    this.#push(count);
    // The list stops at the first screenful until the user opens the window, and the backend may still be sending.
    const counter = this.#find('.timeline-records-counter');
    // The first number leaves out the starts of frames, the second includes them: 150000 of 162500
    // for the big recording, 150 of 163 for the small one.
    while (!(await counter.textContent())!.includes(`${count * 3} of ${recordCount(count)} `)) {
      await this.#openWindow();
      await this.page.waitForTimeout(500);
    }
    await observe(this.page);
  }

  async rebuild(): Promise<void> {
    const actions = {
      'entering Frames': () => this.#selectMode('Frames'),
      'leaving Frames': () => this.#selectMode('Events'),
      'switching glue': () => this.#toggleGlue(),
    };
    // The actions run in the order they are written, which matters: Frames has to be entered
    // before it can be left, and typing afterwards starts from Events.
    for (const [name, act] of Object.entries(actions))
      this.#note(`${name}, longest task`, await this.#longest('longtask', act), 'ms', 500);
  }

  async type(): Promise<void> {
    const { keyboard } = this.page;
    const fields = {
      filter: async () => {
        await this.#find('.filter-status-bar-item').click();
        await this.#find('.filter-text-filter input').click();
      },
      'find bar': () => keyboard.press('Control+f'),
    };
    for (const [name, open] of Object.entries(fields)) {
      // The texts of the records are forgotten.
      await this.#toggleGlue();
      await open();
      // Until the browser has reported these clicks, which are no letters.
      await this.page.waitForTimeout(1000);
      const nodes = await this.#nodeCount();
      const times: number[] = [];
      // Six letters and six times Backspace leave the field empty again. The text matches the
      // script names of every tenth task.
      for (const key of [...'part-3', ...Array(6).fill('Backspace')])
        times.push(await this.#longest('event', () => keyboard.press(key)));
      // The first letter comes right after the texts were forgotten, so it has a higher limit than
      // the eleven keys that follow.
      this.#note(`first letter in the ${name} until it is painted`, times[0], 'ms', 250);
      this.#note(`slowest other letter in the ${name}`, Math.max(...times.slice(1)), 'ms', 100);
      // One link for each of the 200 functions, and those of the rows that were drawn.
      this.#note(
        `nodes left by the letters in the ${name}`,
        (await this.#nodeCount()) - nodes,
        'nodes',
        2000,
      );
    }
    await keyboard.press('Escape');
  }

  async moveAtTheEnd(): Promise<void> {
    const { keyboard, mouse } = this.page;
    await this.#find('.timeline-graph-side').nth(3).click();
    await keyboard.press('End');
    // Dividers and brackets go by the times and levels of the records in view, not by how many there are.
    const elements = this.#find(
      '.timeline-records :not(.resources-divider, .timeline-expandable, .timeline-expandable *)',
    );
    // No limit is given, so the big recording may have no more elements here than the small one.
    this.#note('elements at the end of the list', await elements.count(), 'elements');
    this.#note('an arrow key there', await this.#stepCost(() => keyboard.press('ArrowUp'), 50), 'ms', 16);
    this.#note('a scroll step there', await this.#stepCost(() => mouse.wheel(0, -60)), 'ms', 16);

    for (const mode of modes) {
      await this.#selectMode(mode);
      // The position is looked up after the mode is chosen and before the button goes down, as the
      // handle moves with the dragging.
      const { x, y } = (await this.#find('.overview-grid-window-resizer').first().boundingBox())!;
      await mouse.move(x + 3, y + 5);
      await mouse.down();
      // Twenty steps of 3 pixels, from x + 10 to x + 67. Pressing and letting go are not in the
      // cost.
      const cost = await this.#stepCost(step => mouse.move(x + 10 + step * 3, y + 5));
      await mouse.up();
      this.#note(`${mode}, a step of dragging the window`, cost, 'ms', 50);
    }
  }

  async stream(): Promise<void> {
    const batches = 50;
    // Ten tasks every 20 ms make the 500 a second. The timer runs on through all three modes, also
    // while they are being switched.
    const timer = setInterval(() => this.#push(tasksPerSecond / batches), 1000 / batches);
    for (const mode of modes) {
      await this.#selectMode(mode);
      await this.#openWindow();
      await this.page.waitForTimeout(1000);
      const start = await taskTime(this.session);
      const longest = await this.#longest('longtask', () => this.page.waitForTimeout(watched));
      const end = await taskTime(this.session);
      // The share of the elapsed time in which the thread had work: 1.1 s of tasks in 4.4 s are
      // 25%. The span includes the pause at the end of #longest.
      const busy = (100 * (end.task - start.task)) / (end.time - start.time);
      this.#note(`${mode}, ${tasksPerSecond} more a second`, busy, '% busy', 25);
      this.#note(`${mode}, longest task meanwhile (0: below 50)`, longest, 'ms', 50);
    }
    clearInterval(timer);
  }

  #note(what: string, value: number, unit: string, limit?: number): void {
    // A name used twice would replace the earlier figure. The order of the notes is the order of
    // the rows.
    this.figures.set(what, { value, unit, limit });
  }

  #find(selector: string) {
    return this.page.locator(`.panel.timeline ${selector}`);
  }

  #push(count: number): void {
    for (let left = count; left > 0; --left)
      this.phone.push({ method: 'Timeline.eventRecorded', params: { record: bigTask(this.#nextTask++) } });
  }

  /** To all of the recording. */
  #openWindow(): Promise<void> {
    return this.#find('.overview-grid').dblclick();
  }

  #selectMode(mode: string): Promise<void> {
    // The class is the mode in small letters: Events gives timeline-overview-sidebar-events.
    return this.#find(`.timeline-overview-sidebar-${mode.toLowerCase()}`).click();
  }

  #toggleGlue(): Promise<void> {
    return this.#find('.glue-async-status-bar-item').click({ timeout: 120_000 });
  }

  async #longest(type: 'longtask' | 'event', act: () => Promise<void>): Promise<number> {
    // The result of this first call is dropped; it is there so that earlier entries do not count
    // for the act.
    await longestOf(this.page, type);
    await act();
    // The browser reports an entry after its task has ended, so the reading waits a little.
    await this.page.waitForTimeout(400);
    return longestOf(this.page, type);
  }

  /** The thread's work for one step, in milliseconds: the mean of them all. */
  async #stepCost(act: (step: number) => Promise<void>, steps = 20): Promise<number> {
    const start = await taskTime(this.session);
    for (let step = 0; step < steps; ++step) {
      await act(step);
      // The pause lets the drawing that follows a step finish before the next one, so that its
      // work is counted too.
      await this.page.waitForTimeout(80);
    }
    // The meter gives seconds: 0.4 s of work over 50 steps are 8 ms for one.
    return (1000 * ((await taskTime(this.session)).task - start.task)) / steps;
  }

  /** Those outside the document too. */
  async #nodeCount(): Promise<number> {
    // Nodes that nothing refers to any more would be counted too, so they are collected first.
    await this.session.send('HeapProfiler.collectGarbage');
    return (await this.session.send('Memory.getDOMCounters')).nodes;
  }
}
