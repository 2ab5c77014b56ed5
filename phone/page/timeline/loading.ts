/*
 * Describes a page load as work for the timeline. `tasksUpTo` gives the scripted tasks of a load
 * stage, while `workFor` turns a recorded network event into the matching piece of work. Both
 * return plain `Work` descriptions, built with the small helpers below, and run nothing
 * themselves.
 */
import type { RequestRecord, ResponseRecord } from '../../messages.ts';
import {
  appScript,
  cartScript,
  home,
  reviewsScript,
  vendorScript,
} from '../../recording/home-page/addresses.ts';
import { placeInApp } from '../../recording/home-page/scripts.ts';
import type { RecordedEvent } from '../../recording/recording.ts';
import type { LoadStage } from '../domain.ts';
import type { Areas } from './visit.ts';
import { call, dispatch, inHome, layout, paint, restyle, type Work } from './work.ts';

interface ExchangeParams {
  requestId?: string;
  request?: RequestRecord;
  response?: ResponseRecord;
  encodedDataLength?: number;
}

/** Far from the ids of a visit's timers. */
const timerId = 1000;
/**
 * Serves both as the function that the timers call and as the stack shown where they are installed
 * and removed.
 */
const poll = placeInApp('step730');

/** The tasks that a load has done when it reaches a stage. */
export function tasksUpTo(stage: LoadStage, { body }: Areas): Work[][] {
  // The outer list holds tasks, the inner ones the works of a single task. A stage yields just its
  // own tasks and not those of earlier stages, so a load is complete only if each stage is asked
  // for in turn.
  switch (stage) {
    case 'started':
      return [[dispatch('beforeunload')]];
    case 'leaving':
      return [[dispatch('unload')]];
    case 'entered':
      return [
        [parse(14, { documents: 1, nodes: 2600 }, evaluate(home, inHome('addEventListener').lineNumber, 1))],
      ];
    case 'parsed':
      // Timer 1000 has no delay and fires within this stage, so its install must stay ahead of the
      // `TimerFire`. Timer 1001 repeats every 30,000 ms and is removed at 'loaded'.
      return [
        [evaluate(appScript, 1, 12, installTimer(timerId, 0), installTimer(timerId + 1, 30_000))],
        [evaluate(vendorScript, 1, 26)],
        [evaluate(cartScript, 1, 2)],
        [
          dispatch('DOMContentLoaded', call(inHome('openCart('), 2, [], { jsEventListeners: 12 })),
          mark('MarkDOMContent', true),
        ],
        [{ type: 'TimerFire', data: { timerId }, takes: 0.1, children: [call(poll, 3)] }],
        [
          restyle(1300),
          layout(body, 2560),
          paint(body, 9),
          { type: 'CompositeLayers', takes: 1 },
          { type: 'MarkFirstPaint' },
        ],
      ];
    // These marks carry `isMainFrame: false`, which tells them from the page's own marks of the
    // same types.
    case 'framed':
      return [
        [parse(2, { documents: 1, nodes: 12 }), evaluate(reviewsScript, 1, 1), mark('MarkDOMContent', false)],
        [mark('MarkLoad', false)],
      ];
    case 'loaded':
      return [
        [
          dispatch(
            'load',
            call(poll, 1, [{ type: 'TimerRemove', data: { timerId: timerId + 1 }, stack: [poll] }]),
          ),
          mark('MarkLoad', true),
        ],
      ];
  }
}

/** The page's side of an event of the network, if it has one. */
export function workFor({ method, params }: RecordedEvent): Work | undefined {
  const { requestId, request, response, encodedDataLength }: ExchangeParams = params;
  // The shape of the parameters is tried before the method name: a request first, then a response.
  if (request)
    return {
      type: 'ResourceSendRequest',
      data: { requestId, url: request.url, requestMethod: request.method },
    };
  if (response) {
    const data = { requestId, statusCode: response.status, mimeType: response.mimeType };
    return { type: 'ResourceReceiveResponse', data, takes: 0.3 };
  }
  if (method === 'Network.dataReceived')
    return { type: 'ResourceReceivedData', data: { requestId, encodedDataLength }, takes: 0.2 };
  // A failed request ends in the same record as a finished one.
  if (method === 'Network.loadingFinished' || method === 'Network.loadingFailed')
    return { type: 'ResourceFinish', data: { requestId } };
  // Other events leave no trace in the timeline.
  return undefined;
}

function parse(takes: number, leaves: Work['leaves'], ...children: Work[]): Work {
  return { type: 'ParseHTML', takes, leaves, children };
}

/**
 * Heap grows with the running time: 12 ms leave 720,000 bytes.
 */
function evaluate(url: string, lineNumber: number, takes: number, ...children: Work[]): Work {
  return {
    type: 'EvaluateScript',
    data: { url, lineNumber },
    takes,
    leaves: { heap: takes * 60_000 },
    children,
  };
}

/**
 * A timeout of 0 makes a single shot, any other a repeating timer.
 */
function installTimer(id: number, timeout: number): Work {
  return { type: 'TimerInstall', data: { timerId: id, timeout, singleShot: !timeout }, stack: [poll] };
}

function mark(type: string, isMainFrame: boolean): Work {
  return { type, data: { isMainFrame } };
}
