import { LayerTreeAgent } from '../../../protocol/agents.ts';
import { listOf, numberOf } from '../../../protocol/foreign.ts';

/** One run through a snapshot: the time of each paint command, in their order. */
export type PaintProfile = number[];

/** The backend paints a snapshot at least so often, and for at least so many seconds. */
const minRepeatCount = 5;
const minDuration = 1;

/** The paint commands of a layer, which the backend keeps until `dispose`. */
export class LayerSnapshot {
  constructor(private readonly _id: string) {}

  dispose(): void {
    LayerTreeAgent.releaseSnapshot(this._id);
  }

  /** The picture that these commands paint. A step that is 0 or missing leaves that end to the backend. */
  requestImage(
    firstStep: number | undefined,
    lastStep: number | undefined,
    callback: (imageURL: string | undefined) => void,
  ): void {
    LayerTreeAgent.replaySnapshot(
      this._id,
      firstStep || undefined,
      lastStep || undefined,
      wrapCallback(callback, 'LayerTreeAgent.replaySnapshot(): ', imageURLOf),
    );
  }

  profile(callback: (profiles: PaintProfile[] | undefined) => void): void {
    LayerTreeAgent.profileSnapshot(
      this._id,
      minRepeatCount,
      minDuration,
      wrapCallback(callback, 'LayerTreeAgent.profileSnapshot(): ', profilesOf),
    );
  }
}

/** The handler of a reply. It logs a refusal, and the callback then gets what `read` makes of nothing. */
export function wrapCallback<Value>(
  callback: (value: Value) => void,
  errorPrefix: string,
  read: (field: unknown) => Value,
): (error: string | null, field?: unknown) => void {
  return (error, field) => {
    if (error) console.error(errorPrefix + error);
    callback(read(error ? undefined : field));
  };
}

/** Any other address would have the user's browser ask a server of the backend's choice. */
function imageURLOf(field: unknown): string | undefined {
  return typeof field === 'string' && field.startsWith('data:image/') ? field : undefined;
}

function profilesOf(field: unknown): PaintProfile[] | undefined {
  if (!Array.isArray(field)) return undefined;
  return field.map(times => listOf(times).map(time => numberOf(time, 0)));
}
