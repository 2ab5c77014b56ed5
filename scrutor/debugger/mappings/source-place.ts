import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { mappedSourcesScheme } from '../../workspace/providers/simple-workspace-provider.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { isSameCode, withPlainEnds } from './same-code.ts';
import type { SourceMap } from './source-map.ts';

export interface SourcePlace {
  /** Of the file that is to show the source. */
  fileURL: string;
  /** The generated text is that of the source: the file belongs to both, and its edits to the page. */
  isGenerated: boolean;
}

/**
 * Finds the file that is to show a source of the map, perhaps at once. As a rule that is the one of its address. But a
 * server that compiles on request gives the generated text there: then the map's text shows beside it. Null when that
 * cannot be had.
 */
export function findSourcePlace(
  workspace: Workspace,
  map: SourceMap,
  sourceURL: string,
  generated: ContentProvider,
  callback: (place: SourcePlace | null) => void,
): void {
  const text = map.sourceContent(sourceURL);
  const generatedURL = generated.contentURL();
  const isAddressShared = isSameAddress(generatedURL, sourceURL);
  const here = { fileURL: sourceURL, isGenerated: false };
  const beside = { fileURL: addressBeside(sourceURL), isGenerated: false };
  if (text === undefined) {
    callback(isAddressShared ? null : here);
    return;
  }
  const file = workspace.uiSourceCodeForURL(sourceURL);
  const isInFolder = workspace.hasMappingForURL(sourceURL);
  const isSourceText = (other: string | null) =>
    other !== null && isSameCode(withPlainEnds(text), withPlainEnds(other));
  if (!isAddressShared) {
    // Another script may have the address. Whether a folder's file was edited since the code was compiled shows later.
    if (isInFolder || !file?.hasSourceMapping()) callback(here);
    else file.requestOriginalContent(present => callback(isSourceText(present) ? here : beside));
    return;
  }

  const compareGenerated = (otherwise: SourcePlace) => {
    if (map.movesCode()) callback(otherwise);
    else
      generated.requestContent(content => {
        const isGenerated = generatedURL === sourceURL;
        callback(isSourceText(content) ? { fileURL: sourceURL, isGenerated } : otherwise);
      });
  };
  if (!isInFolder) compareGenerated(beside);
  else if (!file) callback(beside);
  else
    file.requestOriginalContent(present => {
      if (isSourceText(present)) compareGenerated(here);
      else callback(beside);
    });
}

/** A hot replacement has another query than what it replaces. */
export function isSameAddress(one: string, other: string): boolean {
  const withoutQuery = (url: string) => url.replace(/[?#].*/s, '');
  return withoutQuery(one) === withoutQuery(other);
}

/** The same at every load, since breakpoints are stored by it. */
function addressBeside(url: string): string {
  const { host = '', port = '', path = `/${url}` } = asParsedURL(url) ?? {};
  return `${mappedSourcesScheme}://${host}${port && `:${port}`}${path}`;
}
