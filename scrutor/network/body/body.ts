import type { ContentProvider } from '../content-provider.ts';

/** What a captured response and a file of the inspected page have in common. */
export interface Body extends ContentProvider {
  readonly mimeType?: string;
  /** Null when it could not be fetched, undefined until somebody has asked for it. */
  readonly content: string | null | undefined;
  /** Whether the content is base64 text. */
  readonly contentEncoded: boolean;
  /** The Content-Type with its parameters, of which `mimeType` may have kept none. */
  declaredContentType(): string | undefined;
}

/** What an asker for the content got. */
export interface FetchedContent {
  /** Null when it could not be had. */
  text: string | null;
  /** Whether the text is base64. */
  isEncoded: boolean;
}

/** How many bytes a base64 text stands for. */
export function base64ToSize(text: string): number {
  const padding = /={0,2}$/.exec(text)![0].length;
  return Math.max((text.length * 3) / 4 - padding, 0);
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
