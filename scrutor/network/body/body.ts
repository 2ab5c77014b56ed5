import type { ContentCallback, ContentProvider } from '../content-provider.ts';

/** What a captured response and a file of the inspected page have in common. */
export interface Body extends ContentProvider {
  readonly mimeType?: string;
  /** Nothing until it has been fetched. */
  readonly content: string | undefined;
  /** Whether the content is base64 text. */
  readonly contentEncoded: boolean;
  /** The Content-Type with its parameters, of which `mimeType` may have kept none. */
  declaredContentType(): string | undefined;
  /** As `requestContent`, for who needs no more than a small picture of it. */
  glimpseContent(callback: ContentCallback): void;
}

/** Content as the backend has sent it. */
export interface FetchedContent {
  text: string;
  /** Whether the text is base64. */
  isEncoded: boolean;
}

export function readContent(text: string, isEncoded: unknown): FetchedContent {
  return isEncoded === true ? { text: withoutBreaks(text), isEncoded } : { text, isEncoded: false };
}

/** Many encoders break base64 into lines, which are none of the content. What only claims to be base64 keeps them. */
export function withoutBreaks(base64: string): string {
  return /\s/.test(base64) && /^[\w+/=\s]*$/.test(base64) ? base64.replace(/\s+/g, '') : base64;
}

/**
 * How long a phone may take to answer with so many bytes, in ms: a slow link is no refusal, but what takes longer may
 * never come.
 */
export function longestFetch(bytes: number): number {
  return 30_000 + bytes / 100;
}

/** How many bytes a base64 text stands for. */
export function base64ToSize(text: string): number {
  const padding = /={0,2}$/.exec(text)![0].length;
  return Math.max((text.length * 3) / 4 - padding, 0);
}

/** In bytes; 0 without content. */
export function contentSize({
  content = '',
  contentEncoded,
}: Pick<Body, 'content' | 'contentEncoded'>): number {
  return contentEncoded ? base64ToSize(content) : new TextEncoder().encode(content).length;
}

/** The bytes of content that came as base64. None for other content, nor for what only claims to be base64. */
export function encodedBytes({
  content,
  contentEncoded,
}: Partial<Pick<Body, 'content' | 'contentEncoded'>>): Uint8Array<ArrayBuffer> | undefined {
  if (!content || !contentEncoded) return undefined;
  let characters: string;
  try {
    characters = atob(content);
  } catch {
    return undefined;
  }
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index);
  return bytes;
}
