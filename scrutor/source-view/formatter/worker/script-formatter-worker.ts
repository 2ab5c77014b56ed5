/*
 * Answers requests sent to the worker: "format" with one message, "outline" with one for each
 * chunk handed on.
 */
import { format } from './format.ts';
import type { FormatterRequest } from './messages.ts';
import { outline } from './outline.ts';

self.onmessage = ({ data }: MessageEvent<FormatterRequest>) => {
  switch (data.method) {
    case 'format':
      self.postMessage(format(data.params));
      break;
    case 'outline':
      outline(data.params, chunk => self.postMessage(chunk));
  }
};
