import { type ExpressionWork, reportsOf, type WorkReport } from './expression-work.ts';

/** A report, or null after the last one. */
const post = (report: WorkReport | null) => self.postMessage(report);

self.onmessage = ({ data }: MessageEvent<ExpressionWork>) => {
  for (const report of reportsOf(data)) post(report);
  post(null);
};
