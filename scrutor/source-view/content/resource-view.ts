import type { Resource } from '../../network/page/resource.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { View } from '../../ui/view/view.ts';

/** Shows the content of a captured request, or of a file that a frame of the page has loaded. */
export class ResourceView extends View {
  constructor(readonly resource: NetworkRequest | Resource) {
    super();
    this.element.classList.add('fill');
  }
}
