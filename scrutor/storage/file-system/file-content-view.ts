import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ContentCallback, ContentProvider, SearchCallback } from '../../network/content-provider.ts';
import type { ResourceType } from '../../network/resource-type.ts';
import { ResourceSourceFrame } from '../../source-view/frame/resource-source-frame.ts';
import { EmptyView } from '../../ui/view/empty-view.ts';
import type { FileEntry, Metadata } from '../model/file-system-entries.ts';
import { StorageView } from '../storage-view.ts';

/** The text of a file. Any other content is never fetched. */
export class FileContentView extends StorageView {
  /** Made when the file's size is known. */
  private _text: { provider: FileContentProvider; frame: ResourceSourceFrame } | undefined;

  constructor(private readonly _file: FileEntry) {
    super();
    if (!_file.isTextFile) new EmptyView(UIString('Binary File')).show(this.element);
  }

  /** Reads the text, unless it is shown and the file has not changed since. */
  refresh(): void {
    if (!this._file.isTextFile) return;
    this._file.requestMetadata((_errorCode, metadata) => {
      if (metadata) this._takeMetadata(metadata);
    });
  }

  private _takeMetadata(metadata: Metadata): void {
    if (this._text) {
      const { provider, frame } = this._text;
      if (provider.updateMetadata(metadata)) provider.requestContent(content => frame.setContent(content));
      return;
    }
    const provider = new FileContentProvider(this._file, metadata);
    const frame = new ResourceSourceFrame(provider);
    this._text = { provider, frame };
    frame.setHighlighterType(this._file.resourceType.canonicalMimeType());
    frame.show(this.element);
  }
}

class FileContentProvider implements ContentProvider {
  /** The one that the backend has found at the last reading. */
  private _charset = '';
  private _hasFailed = false;

  constructor(
    private readonly _file: FileEntry,
    private _metadata: Metadata,
  ) {}

  contentURL(): string {
    return this._file.url;
  }

  contentType(): ResourceType {
    return this._file.resourceType;
  }

  requestContent(callback: ContentCallback): void {
    this._file.requestFileContent(
      true,
      0,
      this._metadata.size,
      this._charset,
      (errorCode, content, charset) => {
        this._hasFailed = errorCode !== 0;
        if (errorCode) {
          const refusal = UIString('Failed to read file: %d', errorCode);
          Velsor.showErrorMessage(refusal);
          callback(null, refusal);
          return;
        }
        this._charset = charset ?? '';
        callback(content ?? '');
      },
    );
  }

  /** No search reaches these files. */
  searchInContent(
    _query: string,
    _caseSensitive: boolean,
    _isRegex: boolean,
    callback: SearchCallback,
  ): void {
    callback([]);
  }

  /** Whether the file is to be read: it has changed, or could not be read before. */
  updateMetadata(metadata: Metadata): boolean {
    if (!this._hasFailed && this._metadata.modificationTime >= metadata.modificationTime) return false;
    this._metadata = metadata;
    return true;
  }
}
