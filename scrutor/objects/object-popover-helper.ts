import './formatted-values.css';
import './object-popover-helper.css';
import { DebuggerLocation } from '../debugger/debugger-location.ts';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { trimEnd } from '../foundation/text/text.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { RuntimeAgent } from '../protocol/agents.ts';
import { type FunctionDetails, loadFunctionDetails } from '../runtime/objects/function-details.ts';
import type { RemoteObject } from '../runtime/objects/remote-object.ts';
import type { Popover, PopoverAnchor } from '../ui/dialogs/popover.ts';
import { PopoverHelper } from '../ui/dialogs/popover-helper.ts';
import { Linkifier } from '../ui/link/linkifier.ts';
import { setWholeText } from '../ui/text/whole-text.ts';
import { ObjectPropertiesSection } from './object-property-tree.ts';

/** A value that was thrown hides the popover. With `anchorOverride` the popover points at that instead. */
export type ShowObjectCallback = (
  object: RemoteObject,
  wasThrown: boolean,
  anchorOverride?: PopoverAnchor,
) => void;

/** Finds the value that the anchor stands for, in the given object group. It need not answer. */
export type ObjectQuery<Anchor> = (anchor: Anchor, show: ShowObjectCallback, objectGroup: string) => void;

/** Released whenever a popover goes. */
const objectGroup = 'popover';

/** Of the popover of an object, in px: its tree comes later and scrolls. */
const treeWidth = 300;
const treeHeight = 250;

/** Of a value's text, in characters. A string may have a million, and laying it out would hold the page up. */
const maxValueLength = 10_000;

/** Shows a value of the inspected page when the pointer rests on something that stands for one. */
export class ObjectPopoverHelper<Anchor extends PopoverAnchor = PopoverAnchor> extends PopoverHelper<Anchor> {
  private readonly _linkifier = new Linkifier();
  private _formatter: ((object: RemoteObject) => string | undefined) | undefined;

  constructor(
    panelElement: HTMLElement,
    getAnchor: (element: Element, event: MouseEvent) => Anchor | undefined,
    private readonly _queryObject: ObjectQuery<Anchor>,
    private readonly _onHideCallback?: () => void,
    disableOnClick?: boolean,
  ) {
    super(
      panelElement,
      getAnchor,
      (anchor, popover) => this._showObjectPopover(anchor, popover),
      () => this._onHideObjectPopover(),
      disableOnClick,
    );
  }

  /** Its text, unless empty, takes the place of a value's description. */
  setRemoteObjectFormatter(formatter: (object: RemoteObject) => string | undefined): void {
    this._formatter = formatter;
  }

  private _showObjectPopover(element: Anchor, popover: Popover): void {
    const show: ShowObjectCallback = (object, wasThrown, anchorOverride) => {
      if (popover.disposed) return;
      if (wasThrown) this.hidePopover();
      else this._showObject(object, popover, anchorOverride ?? element);
    };
    this._queryObject(element, show, objectGroup);
  }

  private _showObject(object: RemoteObject, popover: Popover, anchor: PopoverAnchor): void {
    const text = this._formatter?.(object) || object.description;
    if (object.type === 'object') {
      if (object.subtype === 'node') object.highlightAsDOMNode();
      popover.show(createObjectContent(object, text), anchor, treeWidth, treeHeight);
      return;
    }
    const value = createElementWithClass(
      'span',
      `object-popover-value monospace console-formatted-${object.type}`,
    );
    const whole = object.type === 'string' ? `"${text}"` : text;
    value.textContent = trimEnd(whole, maxValueLength);
    setWholeText(value, whole);
    if (object.type !== 'function') {
      popover.show(value, anchor);
      return;
    }
    loadFunctionDetails(object, details => {
      if (details && !popover.disposed) popover.show(this._createFunctionContent(details, value), anchor);
    });
  }

  private _createFunctionContent(
    { functionName, location }: FunctionDetails,
    source: HTMLElement,
  ): HTMLElement {
    const content = createElementWithClass('div', 'inline-block');
    const title = createChild(content, 'div', 'function-popover-title source-code');
    createChild(title, 'span', 'function-name').textContent =
      functionName || UIString('(anonymous function)');
    const link = this._linkifier.linkifyRawLocation(
      DebuggerLocation.fromPayload(location),
      'function-location-link',
    );
    if (link) title.append(link);
    content.append(source);
    return content;
  }

  private _onHideObjectPopover(): void {
    Velsor.domAgent.hideDOMNodeHighlight();
    this._linkifier.reset();
    this._onHideCallback?.();
    RuntimeAgent.releaseObjectGroup(objectGroup);
  }
}

function createObjectContent(object: RemoteObject, text: string): HTMLElement {
  const content = createElementWithClass('div', 'object-popover');
  const title = createChild(content, 'div', 'source-frame-popover-title monospace');
  title.textContent = text;
  const section = text.startsWith('HTML')
    ? new ElementSection(object, title)
    : new ObjectPropertiesSection(object);
  section.expanded = true;
  section.element.classList.add('source-frame-popover-tree');
  section.headerElement.classList.add('hidden');
  content.append(section.element);
  return content;
}

/** The properties of an HTML element, whose id goes into the title. */
class ElementSection extends ObjectPropertiesSection {
  private readonly _description: string;

  constructor(
    object: RemoteObject,
    private readonly _popoverTitle: HTMLElement,
  ) {
    super(object);
    this._description = _popoverTitle.textContent!;
  }

  override updateProperties(...args: Parameters<ObjectPropertiesSection['updateProperties']>): void {
    const id = args[0].find(({ name }) => name === 'id')?.value?.description;
    this._popoverTitle.textContent = id ? `${this._description}#${id}` : this._description;
    super.updateProperties(...args);
  }
}
