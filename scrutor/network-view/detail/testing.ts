import { NetworkRequest } from '../../network/request/network-request.ts';
import { resourceTypes } from '../../network/resource-type.ts';
import { View } from '../../ui/view/view.ts';

/** A finished exchange, with what the test says about it. */
export function requestWith(
  fields: Partial<NetworkRequest> = {},
  url = 'http://shop.test/a',
): NetworkRequest {
  const request = new NetworkRequest('1', url, '', '', '');
  const defaults = { type: resourceTypes.XHR, requestMethod: 'GET', statusCode: 200, statusText: 'OK' };
  return Object.assign(request, defaults, { finished: true }, fields);
}

let root: View | undefined;

/** Shows a view in an empty page of 800 × 500 px. */
export function showAlone<Shown extends View>(view: Shown): Shown {
  root?.detach();
  root = new View();
  root.markAsRoot();
  root.element.style.cssText = 'position: relative; display: flex; width: 800px; height: 500px';
  root.show(document.body);
  view.show(root.element);
  return view;
}

/** The texts of the elements that match, with runs of blanks as one. */
export function textsOf(view: View, selector: string): string[] {
  const elements = [...view.element.querySelectorAll<HTMLElement>(selector)];
  return elements.filter(element => element.offsetParent).map(element => element.textContent);
}
