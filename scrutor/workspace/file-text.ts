import { AskedOnce } from '../foundation/asked-once.ts';
import { NewestOnly } from '../foundation/newest-only.ts';
import { Velsor } from '../foundation/velsor.ts';
import { longestFetch } from '../network/body/body.ts';
import type { ContentCallback } from '../network/content-provider.ts';
import type { ResourceType } from '../network/resource-type.ts';
import { incompleteReply } from '../protocol/foreign.ts';
import type { Formatter } from '../source-view/formatter/formatter.ts';
import { type FormatterSourceMapping, IdentityFormatterSourceMapping } from './formatter-source-mapping.ts';
import type { UISourceCode } from './ui-source-code.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** Filled in by the Sources panel, whose toggle alone formats files. */
    createFormatter(contentType: ResourceType): Formatter;
  }
}

export interface FormattingChange {
  /** The text that is shown from now on. */
  content: string;
  oldFormatter: FormatterSourceMapping;
  newFormatter: FormatterSourceMapping;
}

/** The mapping of a text that is shown as it is. */
export const identity: FormatterSourceMapping = new IdentityFormatterSourceMapping();

/** The committed text of a `UISourceCode`: loads it once, and keeps its plain and its pretty-printed form. */
export class FileText {
  /** False also after a refusal: the next to ask has the project asked again. */
  isLoaded = false;
  /** What the project gave or what was last committed; null when there is neither. */
  plain: string | null = null;
  /** The plain text, or its pretty-printed form once the formatter has answered. */
  shown: string | null = null;
  /** Between those two. */
  mapping = identity;
  isFormatted = false;
  private _isFormattedOnLoad = false;
  private readonly _formatting = new NewestOnly();
  private _isFormatting = false;
  /** Of `requestShown`, while the formatter has not answered. */
  private _waiting: ContentCallback[] = [];
  private readonly _loading = new AskedOnce<true>(
    reply =>
      this.requestOriginal((content, refusal) => {
        // A commit that came first is the newer text.
        if (!this.isLoaded) this._takePlain(content);
        reply(this.isLoaded ? null : (refusal ?? incompleteReply), true);
        this._formatIfWished();
      }),
    () => longestFetch(0),
  );
  private _original: string | null = null;

  constructor(private readonly _file: UISourceCode) {}

  request(callback: ContentCallback): void {
    if (this.isLoaded) callback(this.shown);
    else this._loading.ask(refusal => (refusal === null ? callback(this.shown) : callback(null, refusal)));
  }

  /** The text as it stands on the screen in the end: waits for the formatter, too. */
  requestShown(callback: ContentCallback): void {
    this.request((content, refusal) => {
      if (content !== null && (this._isFormatting || this._isFormattedOnLoad)) this._waiting.push(callback);
      else callback(content, refusal);
    });
  }

  /** Whether the text is shown pretty-printed, or will be. */
  isToBeFormatted(): boolean {
    return this.isFormatted || this._isFormattedOnLoad;
  }

  /** A project that stores nothing may still change its answer: a script gives its edited text. */
  requestOriginal(callback: ContentCallback): void {
    if (this._original !== null) {
      callback(this._original);
      return;
    }
    const project = this._file.project();
    project.requestFileContent(this._file, (content, refusal) => {
      if (!project.canSetFileContent()) this._original ??= content;
      callback(this._original ?? content, refusal);
    });
  }

  /** The new text is shown as it is while `announce` runs; that of a formatted file is formatted afterwards. */
  replace(content: string | null, announce?: () => void): void {
    // An editor can follow its place only from plain text to plain text.
    if (this.mapping !== identity) this._show(this.plain ?? '', identity);
    this._takePlain(content);
    announce?.();
    if (this.isFormatted) this._format();
    else this._formatIfWished();
  }

  setFormatted(isFormatted: boolean): void {
    if (!this.isLoaded) {
      this._isFormattedOnLoad = isFormatted;
      return;
    }
    this._isFormattedOnLoad = false;
    if (isFormatted === this.isFormatted || this._file.isDirty()) {
      this._answerWaiting();
      return;
    }
    this.isFormatted = isFormatted;
    this._forgetFormatting();
    if (isFormatted) this._format();
    else {
      this._show(this.plain ?? '', identity);
      this._answerWaiting();
    }
  }

  private _takePlain(content: string | null): void {
    this.isLoaded = content !== null;
    this.plain = content;
    this.shown = content;
    this.mapping = identity;
    this._forgetFormatting();
  }

  private _forgetFormatting(): void {
    this._formatting.forget();
    this._isFormatting = false;
  }

  private _answerWaiting(): void {
    if (this._isFormatting) return;
    const waiting = this._waiting;
    this._waiting = [];
    for (const callback of waiting) callback(this.shown);
  }

  private _formatIfWished(): void {
    if (this._isFormattedOnLoad) this.setFormatted(true);
  }

  private _format(): void {
    const file = this._file;
    this._isFormatting = true;
    const take = this._formatting.callback((content: string, mapping: FormatterSourceMapping) => {
      this._isFormatting = false;
      // What has been typed meanwhile is worth more than the pretty text.
      if (file.isDirty()) this.isFormatted = false;
      else this._show(content, mapping);
      this._answerWaiting();
    });
    Velsor.createFormatter(file.contentType()).formatContent(file.highlighterType(), this.plain ?? '', take);
  }

  private _show(content: string, newFormatter: FormatterSourceMapping): void {
    const oldFormatter = this.mapping;
    // A text that could not be had does not become an empty one, which could be saved.
    this.shown = this.plain === null ? null : content;
    this.mapping = newFormatter;
    this._file.dispatchEventToListeners('FormattedChanged', { content, oldFormatter, newFormatter });
    this._file.updateLiveLocations();
  }
}
