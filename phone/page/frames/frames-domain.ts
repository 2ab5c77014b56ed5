import type { BodyRecord } from '../../messages.ts';
import { frames } from '../../recording/home-page/frames.ts';
import { loaderIdOf } from '../../recording/home-page/loading.ts';
import type { Commands, Domain } from '../domain.ts';
import { searchIn } from '../search.ts';
import type { ShopPage } from '../shop-page.ts';
import { Reload } from './reload.ts';
import { contentOf, resourceTree, type ShownFrames, textAt } from './resources.ts';

/** The page's frames, what they have loaded, and loading them again. */
export class FramesDomain implements Domain {
  readonly #shown: ShownFrames;
  readonly #reloads: Reload[] = [];

  readonly commands: Commands = {
    // A file is named once: a window that has yet to get the recording learns of the files from that.
    'Page.getResourceTree': () => ({ frameTree: resourceTree(this.#shown, this.page.hasPlayedRecording) }),
    'Page.getResourceContent': ({ frameId, url }) => {
      const { body, base64Encoded } = contentOf(frameId, url);
      return { content: body, base64Encoded };
    },
    'Page.searchInResource': ({ frameId, url, ...search }) => {
      const { body, base64Encoded } = contentOf(frameId, url);
      return searchIn(base64Encoded ? '' : body, search);
    },
    'Network.loadResourceForFrontend': ({ url }) => {
      const content = textAt(url);
      return { statusCode: content === undefined ? 404 : 200, responseHeaders: {}, content: content ?? '' };
    },
    'Page.reload': () => this.reload(),
  };

  constructor(private readonly page: ShopPage) {
    this.#shown = new Map(frames.map(frame => [frame, page.ownLoader(loaderIdOf(frame, 1))]));
  }

  /** Begins after the reply, and takes about as long as it did in the recording. */
  reload(): void {
    this.#reloads.at(-1)?.abandon();
    // The recording holds the first load.
    this.#reloads.push(new Reload(this.page, this.#reloads.length + 2, this.#shown));
  }

  /** Of an exchange of a reload. */
  body(requestId: string): BodyRecord | undefined {
    return this.#reloads.map(reload => reload.body(requestId)).find(Boolean);
  }
}
