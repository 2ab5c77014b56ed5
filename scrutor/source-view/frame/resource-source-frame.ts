import type { ContentProvider } from '../../network/content-provider.ts';
import { SourceFrame } from './source-frame.ts';

/** A text to be read, searched and copied: the body of a response, a resource of the page. */
export class ResourceSourceFrame extends SourceFrame {
  constructor(readonly content: ContentProvider) {
    super(content);
    this.setReadOnly(true);
  }
}
