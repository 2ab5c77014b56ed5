import { UIString } from '../../../foundation/text/ui-string.ts';

/** Before the name of a DOM event: the page pauses when a listener runs. */
export const listenerPrefix = 'listener:';
/** Before the name of an operation that the backend watches, such as a timer's. */
const instrumentationPrefix = 'instrumentation:';

export interface EventCategory {
  title: string;
  /** With their prefix, as they are stored and as a pause names them. */
  eventNames: string[];
}

/** In the order in which they are listed. */
export const eventCategories = [
  operations('Animation', 'requestAnimationFrame cancelAnimationFrame animationFrameFired'),
  events('Control', 'resize scroll zoom focus blur select change submit reset'),
  events('Clipboard', 'copy cut paste beforecopy beforecut beforepaste'),
  events(
    'DOM Mutation',
    `DOMActivate DOMFocusIn DOMFocusOut DOMAttrModified DOMCharacterDataModified DOMNodeInserted
     DOMNodeInsertedIntoDocument DOMNodeRemoved DOMNodeRemovedFromDocument DOMSubtreeModified DOMContentLoaded`,
  ),
  events('Device', 'deviceorientation devicemotion'),
  events('Keyboard', 'keydown keyup keypress input'),
  events('Load', 'load beforeunload unload abort error hashchange popstate'),
  events('Mouse', 'click dblclick mousedown mouseup mouseover mousemove mouseout mousewheel'),
  operations('Timer', 'setTimer clearTimer timerFired'),
  events('Touch', 'touchstart touchmove touchend touchcancel'),
  operations('WebGL', 'webglErrorFired webglWarningFired'),
];

const operationTitles = new Map([
  ['instrumentation:setTimer', 'Set Timer'],
  ['instrumentation:clearTimer', 'Clear Timer'],
  ['instrumentation:timerFired', 'Timer Fired'],
  ['instrumentation:requestAnimationFrame', 'Request Animation Frame'],
  ['instrumentation:cancelAnimationFrame', 'Cancel Animation Frame'],
  ['instrumentation:animationFrameFired', 'Animation Frame Fired'],
  ['instrumentation:webglErrorFired', 'WebGL Error Fired'],
  ['instrumentation:webglWarningFired', 'WebGL Warning Fired'],
]);

/** What the user reads for an event. The data of a pause may say which WebGL error it was. */
export function eventNameForUI(eventName: string, auxData?: Record<string, unknown>): string {
  const errorName = eventName === 'instrumentation:webglErrorFired' && auxData?.webglErrorName;
  if (errorName && typeof errorName === 'string')
    return UIString('WebGL Error Fired (%s)', errorName.match(/0x[\da-f]+/gi)?.at(-1) ?? errorName);
  const title = operationTitles.get(eventName);
  return title ? UIString(title) : bareName(eventName);
}

/** Without its prefix, as the backend is told it. */
export function bareName(eventName: string): string {
  return eventName.slice(eventName.indexOf(':') + 1);
}

function events(title: string, names: string): EventCategory {
  return category(title, listenerPrefix, names);
}

function operations(title: string, names: string): EventCategory {
  return category(title, instrumentationPrefix, names);
}

function category(title: string, prefix: string, names: string): EventCategory {
  return { title: UIString(title), eventNames: names.split(/\s+/).map(name => prefix + name) };
}
