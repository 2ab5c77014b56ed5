import { asParsedURL } from '../../foundation/text/parsed-url.ts';
import type { ContentProvider } from '../../network/content-provider.ts';
import { mappedSourcesScheme } from '../../workspace/providers/simple-workspace-provider.ts';
import type { Workspace } from '../../workspace/workspace.ts';
import { isSameCode, withPlainEnds } from './same-code.ts';
import type { SourceMap } from './source-map.ts';

/**
 * Answers the address of the file that is to show a source of the map, perhaps at once. As a rule that is the source's
 * own. But a server that compiles on request gives the generated text there: then the map's text shows beside it. Null
 * when nothing but the generated text can be shown, or when that is the source's.
 */
export function findSourcePlace(
  workspace: Workspace,
  map: SourceMap,
  sourceURL: string,
  generated: ContentProvider,
  callback: (address: string | null) => void,
): void {
  const text = map.sourceContent(sourceURL);
  const generatedURL = generated.contentURL();
  const isAddressShared = isSameAddress(generatedURL, sourceURL);
  if (text === undefined) {
    callback(isAddressShared ? null : sourceURL);
    return;
  }
  const file = workspace.uiSourceCodeForURL(sourceURL);
  const isInFolder = workspace.hasMappingForURL(sourceURL);
  // Another script may have the address. Whether a folder's file was edited since the code was compiled shows later.
  if (!isAddressShared && (isInFolder || !file?.hasSourceMapping())) {
    callback(sourceURL);
    return;
  }
  const ownPlace = addressBeside(sourceURL);
  if (isInFolder ? !file : isAddressShared && map.movesCode()) {
    callback(ownPlace);
    return;
  }
  const answer = (present: string | null) => {
    const isPresent = present !== null && isSameCode(withPlainEnds(text), withPlainEnds(present));
    if (!isPresent) callback(ownPlace);
    else callback(!isInFolder && generatedURL === sourceURL ? null : sourceURL);
  };
  if (file) file.requestOriginalContent(answer);
  else generated.requestContent(answer);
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
