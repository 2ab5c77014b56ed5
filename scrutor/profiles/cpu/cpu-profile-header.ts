/*
 * Holds one CPU profile and carries it between the backend, a file and its view. A recorded
 * profile comes in through setProtocolProfile and can be saved. A loaded one is gathered chunk by
 * chunk as text and parsed when the transfer has finished. Both ways end in the same record, and
 * createView needs it, so a view can be made only after one of them is through.
 */
import { toISO8601Compact } from '../../foundation/text/dates.ts';
import { bytesToString } from '../../foundation/text/numbers.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import {
  ChunkedFileReader,
  type ChunkedReader,
  type OutputStreamDelegate,
} from '../../host/files/chunked-reader.ts';
import { FileOutputStream, type OutputStream, writePieces } from '../../host/files/output-stream.ts';
import { type CPUProfile, isCPUProfile } from '../model/cpu-profile.ts';
import { textOfProfile } from '../model/cpu-profile-text.ts';
import { ProfileHeader } from '../profile-header.ts';
import { ProfileSidebarTreeElement } from '../sidebar/sidebar-items.ts';
import { CPUProfileView } from './cpu-profile-view.ts';

const bytesPerChunk = 10_000_000;

/** One CPU profile. While its file is being read it is both the reader's output and its delegate. */
export class CPUProfileHeader
  extends ProfileHeader<CPUProfileView>
  implements OutputStream, OutputStreamDelegate
{
  private _record: CPUProfile | undefined;
  /** Chosen at the first save. */
  private _fileName: string | undefined;
  private _reader: ChunkedFileReader | undefined;
  private _textSoFar = '';

  /**
   * A loaded record is held back here, which is why canSaveToFile answers false for it.
   */
  protocolProfile(): CPUProfile | undefined {
    return this.fromFile() ? undefined : this._record;
  }

  setProtocolProfile(profile: CPUProfile): void {
    this._record = profile;
  }

  override createSidebarTreeElement(): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(this, 'profile-sidebar-tree-item');
  }

  override createView(): CPUProfileView {
    return new CPUProfileView(this, this._record!);
  }

  // Saving

  /** Only what the backend has sent: a file is saved already. */
  override canSaveToFile(): boolean {
    return Boolean(this.protocolProfile());
  }

  override saveToFile(): void {
    this._fileName ??= `CPU-${toISO8601Compact(new Date())}${this.profileType().fileExtension()}`;
    const stream = new FileOutputStream();
    stream.open(this._fileName, accepted => {
      // Nothing is written when the stream could not be opened. The record goes out in pieces, so
      // that its text never has to exist as one string.
      if (accepted) writePieces(stream, textOfProfile(this._record!));
    });
  }

  // Loading

  override loadFromFile(file: File): void {
    this.sidebarElement.subtitle = UIString('Loading…');
    this.sidebarElement.wait = true;
    this._reader = new ChunkedFileReader(file, bytesPerChunk, this);
    this._reader.start(this);
  }

  /**
   * Shows a size of 0 until the first chunk has come.
   */
  onTransferStarted(): void {
    this.onChunkTransferred();
  }

  write(text: string): void {
    try {
      this._textSoFar += text;
    } catch (error) {
      // Longer than a text can be.
      this.failLoad((error as Error).message);
    }
  }

  onChunkTransferred(): void {
    this.sidebarElement.subtitle = UIString('Loading… %s', bytesToString(this._textSoFar.length));
  }

  close(): void {}

  onTransferFinished(): void {
    this.sidebarElement.subtitle = UIString('Parsing…');
    try {
      this._record = parseProfile(this._textSoFar);
    } catch (error) {
      this.failLoad((error as Error).message);
      // Without this return a failed load would go on to be marked as loaded and completed.
      return;
    }
    // The record stands on its own by now, so the reader and the gathered text can be let go.
    this._abortLoad();
    this.sidebarElement.subtitle = UIString('Loaded');
    this.sidebarElement.wait = false;
    this.profileType().completeProfile(this);
  }

  onError(reader: ChunkedReader, error: Error): void {
    this.failRead(reader.fileName(), error);
  }

  /**
   * Runs after a successful load too. It leaves the record alone, and a second call does no harm
   * because the reader is undefined by then.
   */
  protected override _abortLoad(): void {
    this._reader?.cancel();
    this._reader = undefined;
    this._textSoFar = '';
  }
}

/**
 * Throws for text that is no JSON, the empty text included, and for JSON of another shape.
 * onTransferFinished turns both into a failed load.
 */
function parseProfile(text: string): CPUProfile {
  const value: unknown = JSON.parse(text);
  if (!isCPUProfile(value)) throw new Error(UIString('The file holds no CPU profile such as Scrutor saves.'));
  return value;
}
