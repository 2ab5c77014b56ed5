import { randomUUID } from 'node:crypto';
import { now } from '../clock.ts';
import type { BodyRecord, Report } from '../messages.ts';
import type { Recording } from '../recording/recording.ts';
import type { Source } from '../traffic/source.ts';
import { type Command, type Reply, refusalCode } from '../window/answers.ts';
import { CanvasDomain } from './canvas/canvas-domain.ts';
import { ConsoleDomain } from './console-domain.ts';
import { DebuggerDomain } from './debugger/debugger-domain.ts';
import { DocumentDomain } from './document/document-domain.ts';
import { type Domain, type Fields, type Handler, type LoadStage, Refusal } from './domain.ts';
import { FramesDomain } from './frames/frames-domain.ts';
import { HeapDomain } from './heap/heap-domain.ts';
import { HistoryDomain } from './history-domain.ts';
import { OverridesDomain } from './overrides-domain.ts';
import { ProfilerDomain } from './profiler/profiler-domain.ts';
import { RemoteObjects } from './runtime/remote-objects.ts';
import { RuntimeDomain } from './runtime/runtime-domain.ts';
import { DeviceDomain } from './screen/device-domain.ts';
import { LayersDomain } from './screen/layers-domain.ts';
import { storageDomains } from './storage/storage-domains.ts';
import { StylesDomain } from './styles/styles-domain.ts';
import { TimelineDomain } from './timeline/timeline-domain.ts';
import { Timers } from './timers.ts';

/** The front-end logs a reply with this code: the fault is the stand-in's. */
const internalErrorCode = -32603;

/**
 * The shop's home page as one window sees it, behind the recording of its first load. It is rehearsed: it keeps
 * state and answers as a backend does, but it lays nothing out and never runs a script.
 *
 * Its domains are given the page, and reach each other through it. While they are being made they neither send
 * nor ask for the time.
 */
export class ShopPage implements Source {
  readonly #visit = randomUUID();
  readonly send: Report = (method, params: { loaderId?: string }) => {
    const { loaderId } = params;
    this.report(method, loaderId ? { ...params, loaderId: this.ownLoader(loaderId) } : params);
  };
  readonly timers = new Timers();
  readonly objects = new RemoteObjects();
  hasPlayedRecording = false;
  readonly #domains: Domain[] = [];
  readonly #handlers = new Map<string, Handler<never>>();
  readonly #openedAt = now();

  // They hear of a reload in this order.
  readonly frames = this.#add(new FramesDomain(this));
  readonly runtime = this.#add(new RuntimeDomain(this));
  readonly debugger = this.#add(new DebuggerDomain(this));
  readonly document = this.#add(new DocumentDomain(this));
  readonly styles = this.#add(new StylesDomain(this));
  readonly overrides = this.#add(new OverridesDomain(this.styles));
  readonly history = this.#add(new HistoryDomain([this.document, this.styles]));
  readonly storage = storageDomains(this).map(domain => this.#add(domain));
  readonly console = this.#add(new ConsoleDomain(this));
  readonly layers = this.#add(new LayersDomain(this));
  readonly timeline = this.#add(new TimelineDomain(this));
  readonly profiler = this.#add(new ProfilerDomain(this));
  readonly heap = this.#add(new HeapDomain(this));
  readonly canvas = this.#add(new CanvasDomain(this));

  constructor(
    private readonly report: Report,
    private readonly recording: Recording,
    { isOnDevice = false } = {},
  ) {
    if (isOnDevice) this.#add(new DeviceDomain(this));
  }

  /** Seconds since 1970 on the page's clock, which runs on from the end of the recording. */
  now(): number {
    return this.recording.endTime + now() - this.#openedAt;
  }

  /**
   * The recording's name for a loader is the same in every window. The front-end would take their documents for one,
   * and bring back in the next window what was edited in the last.
   */
  ownLoader(loaderId: string): string {
    return `${loaderId}.${this.#visit}`;
  }

  open(): void {
    this.recording.open(this.send);
    this.hasPlayedRecording = true;
  }

  close(): void {
    this.timers.end();
  }

  body(requestId: string): BodyRecord | undefined {
    return this.frames.body(requestId) ?? this.recording.body(requestId);
  }

  answer({ method, params }: Command): Reply | Promise<Reply> | undefined {
    const handler = this.#handlers.get(method);
    if (!handler) return undefined;
    try {
      const result = handler(params as never);
      return result instanceof Promise ? result.then(success, failure) : success(result);
    } catch (error) {
      return failure(error);
    }
  }

  reach(stage: LoadStage): void {
    for (const domain of this.#domains) domain.reloading?.(stage);
  }

  #add<Added extends Domain>(domain: Added): Added {
    this.#domains.push(domain);
    for (const [method, handler] of Object.entries(domain.commands)) {
      if (this.#handlers.has(method)) throw new Error(`Two domains answer ${method}`);
      this.#handlers.set(method, handler);
    }
    return domain;
  }
}

function success(result: Fields): Reply {
  return { result: result ?? {} };
}

function failure(error: unknown): Reply {
  return error instanceof Refusal
    ? { error: { code: refusalCode, message: error.message, data: error.data } }
    : { error: { code: internalErrorCode, message: String(error) } };
}
