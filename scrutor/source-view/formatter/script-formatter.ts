import { settings } from '../../foundation/settings/settings.ts';
import { lineEndings, withLineFeeds } from '../../foundation/text/text.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { FormatterSourceMappingImpl } from '../../workspace/formatter-source-mapping.ts';
import type { FormattedCallback, Formatter } from './formatter.ts';
import type { FormatParams, FormattedContent, FormatterRequest } from './worker/messages.ts';

interface Task {
  params: FormatParams;
  callback: FormattedCallback;
}

/** Those that the worker has not answered, the oldest first. */
let tasks: Task[] = [];

/** Made for the first request of all formatters, and kept: they share it. */
let worker: Worker | undefined;

/**
 * Formats scripts, style sheets and documents in a worker, and calls back later. The mapping's original side
 * is the text with plain line feeds.
 */
export class ScriptFormatter implements Formatter {
  formatContent(mimeType: string, content: string, callback: FormattedCallback): void {
    const text = withLineFeeds(content).replace(/^\ufeff/, '');
    const params = { mimeType, content: text, indentString: settings.textEditorIndent.get() };
    tasks.push({ params, callback });
    worker ??= startWorker();
    worker.postMessage({ method: 'format', params } satisfies FormatterRequest);
  }
}

/** A worker that takes a `FormatterRequest`. It belongs to the caller; the user hears when it fails. */
export function createFormatterWorker(): Worker {
  const worker = new Worker(new URL('./worker/script-formatter-worker.ts', import.meta.url), {
    type: 'module',
  });
  worker.addEventListener('error', ({ message }) =>
    Velsor.showErrorMessage(
      // One that could not be fetched has no message.
      message
        ? UIString('The formatter has failed: %s', message)
        : UIString('The formatter could not be loaded.'),
    ),
  );
  return worker;
}

function startWorker(): Worker {
  const worker = createFormatterWorker();
  worker.onmessage = ({ data }: MessageEvent<FormattedContent>) => finish(tasks.shift()!, data);
  worker.onerror = giveUp;
  return worker;
}

/** The worker could not be loaded, or broke. Nobody waits for it in vain, and the next request gets a new one. */
function giveUp(): void {
  worker?.terminate();
  worker = undefined;
  const unanswered = tasks;
  tasks = [];
  for (const task of unanswered)
    finish(task, { content: task.params.content, mapping: { original: [0], formatted: [0] } });
}

function finish({ params, callback }: Task, { content, mapping }: FormattedContent): void {
  callback(
    content,
    new FormatterSourceMappingImpl(lineEndings(params.content), lineEndings(content), mapping),
  );
}
