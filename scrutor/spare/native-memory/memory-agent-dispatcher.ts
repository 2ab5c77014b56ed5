import { remove } from '../../foundation/lists.ts';
import { MemoryAgent, registerMemoryDispatcher } from '../../protocol/agents.ts';
import { ScrutorBackend } from '../../protocol/client.ts';
import { registrationsOf } from '../../protocol/registrations.ts';
import type { Command } from '../../protocol/signatures.ts';

/** What takes the graph's chunks and the reply of one command. */
export interface Capture {
  /** False once it has been deleted or has failed: nothing reaches it then. */
  isCapturing(): boolean;
  addNativeSnapshotChunk(chunk: unknown): void;
  _didReceiveMemorySnapshot(error: string | null, memoryBlock: unknown, graphMeta: unknown): void;
}

/** What the domain has beyond the registry. */
const Memory = {
  commands: { getProcessMemoryDistribution: '(withGraph: boolean): memoryBlock, graphMeta' },
  events: { addNativeSnapshotChunk: '(chunk)' },
  enumerations: {},
} as const;

const agent = MemoryAgent as typeof MemoryAgent & {
  getProcessMemoryDistribution: Command<typeof Memory.commands.getProcessMemoryDistribution>;
};

/**
 * The one receiver of the `Memory` domain's events. A chunk does not say whose it is, but the backend serves one
 * command after the other: it belongs to the oldest that has no reply yet, even if nobody waits for that any more.
 */
export class MemoryAgentDispatcher {
  private static _instance: MemoryAgentDispatcher | undefined;

  private readonly _outstanding: Capture[] = [];

  private constructor() {
    ScrutorBackend.register(registrationsOf({ Memory }));
    registerMemoryDispatcher(this);
  }

  static instance(): MemoryAgentDispatcher {
    MemoryAgentDispatcher._instance ??= new MemoryAgentDispatcher();
    return MemoryAgentDispatcher._instance;
  }

  isCaptureRunning(): boolean {
    return this._outstanding.some(capture => capture.isCapturing());
  }

  startCapture(capture: Capture): void {
    this._outstanding.push(capture);
    agent.getProcessMemoryDistribution(true, (error, memoryBlock, graphMeta) => {
      remove(this._outstanding, capture);
      if (capture.isCapturing()) capture._didReceiveMemorySnapshot(error, memoryBlock, graphMeta);
    });
  }

  addNativeSnapshotChunk(chunk: unknown): void {
    const oldest = this._outstanding.at(0);
    if (oldest?.isCapturing()) oldest.addNativeSnapshotChunk(chunk);
  }
}
