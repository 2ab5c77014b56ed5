import type { DebuggerCallFrame } from '../../../debugger/call-frame.ts';
import { BreakReason } from '../../../debugger/paused-details.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { postTask } from '../../../host/post-task.ts';
import { ObjectPropertiesSection } from '../../../objects/object-property-tree.ts';
import { DebuggerAgent } from '../../../protocol/agents.ts';
import { ScrutorBackend } from '../../../protocol/client.ts';
import { RemoteObject } from '../../../runtime/objects/remote-object.ts';
import { RemoteObjectProperty } from '../../../runtime/objects/remote-object-property.ts';
import { ScopeRemoteObject } from '../../../runtime/objects/scope-remote-object.ts';
import { createInfoElement, SidebarPane } from '../../../ui/view/sidebar/sidebar-pane.ts';
import { rememberingRowClass } from './remembering-rows.ts';
import './value-panes.css';

/** How a scope is shown. */
interface ScopeDescription {
  title: string;
  /** Variables are assigned through the debugger; other scopes are ordinary objects, named beside the title. */
  holdsVariables?: boolean;
  emptyText?: string;
}

/** In ms: a backend may never answer. */
const longestReading = 1000;

/** The variables that a frame sees, the innermost scope first. What the user has opened opens again. */
export class ScopeChainSidebarPane extends SidebarPane {
  private _sections: ObjectPropertiesSection[] = [];
  private _callFrame: DebuggerCallFrame | null = null;
  private _pause = { isOver: false };
  private _latestReading = {};
  /** Whether the variables are to be read again once the user no longer types among them. */
  private _isStale = false;
  /** By title; of several sections with one title the last decides. */
  private readonly _expandedSections = new Set<string | Node>();
  /** Like "Local:cart.items" and "Global:Window:document". */
  private readonly _expandedProperties = new Set<string>();

  constructor() {
    super(UIString('Scopes'));
    this.bodyElement.classList.add('scope-chain');
    this.update(null);
  }

  /** Without a frame the page is running. For the frame that is shown, the user may first finish an edit. */
  update(callFrame: DebuggerCallFrame | null): void {
    this._isStale = callFrame === this._callFrame && this._sections.some(section => section.isBeingEdited());
    if (this._isStale) return;
    const isSameFrame = callFrame && callFrame === this._callFrame;
    this.bodyElement.style.minHeight = isSameFrame ? `${this.bodyElement.offsetHeight}px` : '';
    this._callFrame = callFrame;
    if (!callFrame) {
      this._pause.isOver = true;
      this._pause = { isOver: false };
      this.bodyElement.replaceChildren(createInfoElement(UIString('Not Paused')));
      return;
    }
    this._rememberExpandedSections();
    const { Local, Global } = DebuggerAgent.ScopeType;
    let isBeyondLocal = false;
    this._sections = callFrame.scopeChain.map(({ type }, index) => {
      const section = this._createSection(callFrame, index);
      // The global object has hundreds of properties, which would be fetched at every step.
      section.expanded =
        type !== Global && (type === Local || !isBeyondLocal || this._expandedSections.has(section.title));
      isBeyondLocal ||= type === Local;
      return section;
    });
    this.bodyElement.replaceChildren(...this._sections.map(section => section.element));
    if (isSameFrame) this._giveUpHeightOnceRead();
  }

  /**
   * Whoever has scrolled down to a variable, or into an open object, stays there while all is read again. What has been
   * closed by that leaves no gap.
   */
  private _giveUpHeightOnceRead(): void {
    const reading = {};
    this._latestReading = reading;
    const giveUp = () => {
      if (this._latestReading === reading) this.bodyElement.style.minHeight = '';
    };
    // Many rows are drawn in slices, and one of them may be open and ask again.
    const rows = this.bodyElement.getElementsByTagName('li');
    const giveUpOnceDrawn = () => {
      const drawn = rows.length;
      postTask(() => (rows.length === drawn ? giveUp() : wait()));
    };
    const wait = () => ScrutorBackend.runAfterPendingDispatches(giveUpOnceDrawn);
    wait();
    setTimeout(giveUp, longestReading);
  }

  private _rememberExpandedSections(): void {
    for (const { title, expanded } of this._sections) {
      if (title && expanded) this._expandedSections.add(title);
      else this._expandedSections.delete(title);
    }
  }

  private _createSection(callFrame: DebuggerCallFrame, index: number): ObjectPropertiesSection {
    const { type, object: payload } = callFrame.scopeChain[index];
    const { title, holdsVariables, emptyText } = describeScope(type);
    const scopeRef = { number: index, callFrameId: callFrame.id, pause: this._pause };
    const object = ScopeRemoteObject.fromPayload(payload, holdsVariables ? scopeRef : undefined);
    const description = title && !holdsVariables ? payload.description : undefined;
    const subtitle = description === title ? undefined : description;
    const extraProperties = type === DebuggerAgent.ScopeType.Local ? localExtras(callFrame, index === 0) : [];
    const keyPrefix = subtitle ? `${title}:${subtitle}:` : `${title}:`;
    const rowClass = rememberingRowClass(this._expandedProperties, keyPrefix);
    const section = new ScopeSection(object, title, subtitle, emptyText, true, extraProperties, rowClass);
    section.whenSettled = () => {
      if (this._isStale) this.update(this._callFrame);
    };
    return section;
  }
}

class ScopeSection extends ObjectPropertiesSection {
  whenSettled?: () => void;

  override editingSettled(): void {
    super.editingSettled();
    this.whenSettled?.();
  }
}

function describeScope(type: string): ScopeDescription {
  const { Local, Closure, Catch, With, Global } = DebuggerAgent.ScopeType;
  switch (type) {
    case Local:
      return { title: UIString('Local'), holdsVariables: true, emptyText: UIString('No Variables') };
    case Closure:
      return { title: UIString('Closure'), holdsVariables: true, emptyText: UIString('No Variables') };
    case Catch:
      return { title: UIString('Catch'), holdsVariables: true };
    case With:
      return { title: UIString('With Block') };
    case Global:
      return { title: UIString('Global') };
    default:
      return { title: '' };
  }
}

/** What the local scope lists besides its variables. How the frame is being left shows only in the innermost. */
function localExtras(callFrame: DebuggerCallFrame, isInnermost: boolean): RemoteObjectProperty[] {
  const details = Velsor.debuggerModel.debuggerPausedDetails();
  const exception = details?.reason === BreakReason.Exception ? details.auxData : undefined;
  const extras = {
    this: callFrame.this,
    '<exception>': isInnermost && exception,
    '<return>': isInnermost && callFrame.returnValue,
  };
  return Object.entries(extras).flatMap(([name, payload]) =>
    payload ? [new RemoteObjectProperty(name, RemoteObject.fromPayload(payload))] : [],
  );
}
