import { queryParamsObject } from '../foundation/settings/query-parameters.ts';

/** Whether this page inspects a worker instead of a page, and so lacks what only a page has. */
export function isWorkerFrontend(): boolean {
  return isDedicatedWorkerFrontend() || Boolean(queryParamsObject.isSharedWorker);
}

/** Whether this page reaches the backend through the window that opened it. */
export function isDedicatedWorkerFrontend(): boolean {
  return Boolean(queryParamsObject.dedicatedWorkerId);
}
