import type { EventTable } from '../../foundation/velsor-object.ts';
import type { NetworkRequest } from '../../network/request/network-request.ts';
import { View } from '../../ui/view/view.ts';

/** Shows something of one request, the same for as long as the view lives. */
export class RequestView<Events extends EventTable = object> extends View<Events> {
  constructor(readonly request: NetworkRequest) {
    super();
    this.element.classList.add('fill');
  }
}
