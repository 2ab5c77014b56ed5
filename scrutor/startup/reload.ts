import { queryParamsObject } from '../foundation/settings/query-parameters.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { ScrutorAgent } from '../protocol/agents.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    suggestReload(): void;
  }
}

/** Opens the front-end anew, with its parameters and on the same dock side. */
export function reload(): void {
  ScrutorAgent.reset();
  const address = reloadAddress(location.href, queryParamsObject, Velsor.dockController?.dockSide());
  history.replaceState(null, '', address);
  // To go to the address would show the page that the browser has kept, also after an update of the phone.
  location.reload();
}

export function reloadAddress(
  address: string,
  parameters: Record<string, string | undefined>,
  dockSide: string | undefined,
): string {
  const members = { ...parameters, ...(dockSide && { dockSide }) };
  const query = Object.entries(members).map(([name, value]) =>
    value === undefined ? name : `${name}=${value}`,
  );
  const [base] = address.split(/[?#]/);
  return query.length ? `${base}?${query.join('&')}` : base;
}

/** For settings that take effect at the next start. */
export function suggestReload(): void {
  const question =
    'It is recommended to restart scrutor after making these changes. Would you like to restart it?';
  if (window.confirm(UIString(question))) reload();
}
