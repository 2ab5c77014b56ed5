import { CallbackBarrier } from '../foundation/callback-barrier.ts';
import { Velsor } from '../foundation/velsor.ts';
import { VelsorObject } from '../foundation/velsor-object.ts';
import { CSSAgent, registerCSSDispatcher } from '../protocol/agents.ts';
import { isRecord, numberOf, recordsOf, textOf } from '../protocol/foreign.ts';
import type { ReplyCallback } from '../protocol/signatures.ts';
import type { LiveLocationDelegate, UILocation } from '../workspace/locations.ts';
import { type ComputedStyleCallback, ComputedStyleLoader } from './computed-style-loader.ts';
import { CSSDispatcher } from './css-dispatcher.ts';
import { CSSLiveLocation } from './css-live-location.ts';
import { CSSMetadata } from './css-metadata.ts';
import type { CSSLocation } from './records/css-location.ts';
import { CSSRule } from './records/css-rule.ts';
import { CSSStyleDeclaration } from './records/css-style-declaration.ts';
import type { CSSStyleSheetHeader } from './records/css-style-sheet-header.ts';
import { type MatchedStyles, parseMatchedStyles } from './records/matched-styles.ts';
import { type NamedFlow, NamedFlowCollection } from './records/named-flow.ts';
import type { CSSItemId } from './records/payloads.ts';
import { StyleSheetRegistry } from './style-sheet-registry.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    cssModel: CSSStyleModel;
  }
}

export interface StyleSheetChange {
  styleSheetId: string;
  /** A step of its own, such as a commit; a minor change is one of a stream, such as typing. */
  majorChange: boolean;
}

export interface CSSStyleModelEvents {
  ModelWasEnabled: undefined;
  StyleSheetAdded: CSSStyleSheetHeader;
  /** Only while something that was done here is under way. */
  StyleSheetChanged: StyleSheetChange;
  /** One of the sheet's styles has got its text for now. If it had that before, no change is reported. */
  StyleCommitted: { styleSheetId: string; isTakenBack: boolean };
  /** The id of a sheet that the page itself has changed. Its rules may go by other ids now. */
  StyleSheetChangedByPage: string;
  /** The id of a sheet that gets a text from here, or by an undo. To later commands its rules may go by other ids. */
  StyleSheetTextReplaced: string;
  /** What a sheet has, each time that this was read or set here. */
  StyleSheetTextKnown: { styleSheetId: string; text: string };
  /** Not for the sheets that a navigation takes away. */
  StyleSheetRemoved: CSSStyleSheetHeader;
  MediaQueryResultChanged: undefined;
  /** Flows are followed only in documents whose flows have been asked for. */
  NamedFlowCreated: NamedFlow;
  NamedFlowRemoved: { documentNodeId: number; flowName: string };
  RegionLayoutUpdated: NamedFlow;
  RegionOversetChanged: NamedFlow;
}

export interface PlatformFontUsage {
  familyName: string;
  glyphCount: number;
}

type RuleCallback = (rule: CSSRule) => void;

/** The style sheets of the inspected page, and what they make of its nodes. Refused queries answer null. */
export class CSSStyleModel extends VelsorObject<CSSStyleModelEvents> {
  static readonly Events = {
    ModelWasEnabled: 'ModelWasEnabled',
    StyleSheetAdded: 'StyleSheetAdded',
    StyleSheetChanged: 'StyleSheetChanged',
    StyleCommitted: 'StyleCommitted',
    StyleSheetChangedByPage: 'StyleSheetChangedByPage',
    StyleSheetTextReplaced: 'StyleSheetTextReplaced',
    StyleSheetTextKnown: 'StyleSheetTextKnown',
    StyleSheetRemoved: 'StyleSheetRemoved',
    MediaQueryResultChanged: 'MediaQueryResultChanged',
    NamedFlowCreated: 'NamedFlowCreated',
    NamedFlowRemoved: 'NamedFlowRemoved',
    RegionLayoutUpdated: 'RegionLayoutUpdated',
    RegionOversetChanged: 'RegionOversetChanged',
  } as const;

  static readonly MediaTypes = [
    'all',
    'braille',
    'embossed',
    'handheld',
    'print',
    'projection',
    'screen',
    'speech',
    'tty',
    'tv',
  ] as const;

  private _isEnabled = false;
  private _isRefused = false;
  /**
   * One mark for each edit in flight, true for a major one. The backend does not say what has changed a sheet,
   * so a change is put down to the mark on top.
   */
  private readonly _pendingCommandsMajorState: boolean[] = [];
  /** An edit changes its sheet once, an undo may change all of them. What comes beyond that is the page's doing. */
  private _changesToCome = 0;
  /** Of the edit whose reply is being handled: whether its step of the undo has yet to be ended. */
  private _isStepOpen = false;
  /** Until any sheet changes again. */
  private _lastSetText: { styleSheetId: string; text: string } | undefined;
  private readonly _styleSheets = new StyleSheetRegistry();
  private readonly _styleLoader = new ComputedStyleLoader();
  /** By the node id of their document. */
  private readonly _namedFlowCollections = new Map<number, NamedFlowCollection>();

  constructor() {
    super();
    registerCSSDispatcher(new CSSDispatcher(this));
    Velsor.domAgent.addEventListener('UndoRedoRequested', () => this._commandSent(true, Infinity));
    Velsor.domAgent.addEventListener('UndoRedoCompleted', () => this._commandAnswered());
    // Not when the frame is first heard of: the page's sheets may have come before its tree.
    Velsor.resourceTreeModel.addEventListener('MainFrameNavigated', () => {
      this._styleSheets.clear();
      this._namedFlowCollections.clear();
      // Those whose replies have been lost would have the next page's own changes taken for edits.
      this._pendingCommandsMajorState.length = this._changesToCome = 0;
    });
    // While a page loads, the phone may refuse what it grants afterwards.
    Velsor.resourceTreeModel.addEventListener('DOMContentLoaded', () => {
      if (this._isRefused) this._enable();
      if (CSSMetadata._isRefused) CSSMetadata.requestCSSShorthandData();
    });
    this._enable();
  }

  private _enable(): void {
    CSSAgent.enable(error => {
      this._isRefused = Boolean(error);
      if (!error) this._wasEnabled();
    });
  }

  private _wasEnabled(): void {
    if (this._isEnabled) return;
    this._isEnabled = true;
    this.dispatchEventToListeners('ModelWasEnabled');
  }

  /** Never, where the backend knows nothing of styles. */
  isEnabled(): boolean {
    return this._isEnabled;
  }

  // The styles of a node

  getMatchedStylesAsync(
    nodeId: number,
    needPseudo: boolean,
    needInherited: boolean,
    callback?: (styles: MatchedStyles | null) => void,
  ): void {
    CSSAgent.getMatchedStylesForNode(nodeId, needPseudo, needInherited, (error, ...lists) =>
      callback?.(error ? null : parseMatchedStyles(...lists)),
    );
  }

  getComputedStyleAsync(nodeId: number, callback: ComputedStyleCallback): void {
    this._styleLoader.getComputedStyle(nodeId, callback);
  }

  /** The second style is what attributes such as `width` and `align` amount to. */
  getInlineStylesAsync(
    nodeId: number,
    callback: (inlineStyle: CSSStyleDeclaration | null, attributesStyle: CSSStyleDeclaration | null) => void,
  ): void {
    CSSAgent.getInlineStylesForNode(nodeId, (error, inlineStyle: unknown, attributesStyle: unknown) => {
      const { parsePayload } = CSSStyleDeclaration;
      if (error || !isRecord(inlineStyle)) callback(null, null);
      else
        callback(parsePayload(inlineStyle), isRecord(attributesStyle) ? parsePayload(attributesStyle) : null);
    });
  }

  getPlatformFontsForNode(
    nodeId: number,
    callback: (cssFamilyName: string | null, fonts: PlatformFontUsage[] | null) => void,
  ): void {
    CSSAgent.getPlatformFontsForNode(nodeId, (error, cssFamilyName: unknown, payload: unknown) => {
      const fonts = recordsOf<PlatformFontUsage>(payload)?.map(font => ({
        familyName: textOf(font.familyName),
        glyphCount: numberOf(font.glyphCount, 0),
      }));
      if (error || !fonts) callback(null, null);
      else callback(textOf(cssFamilyName), fonts);
    });
  }

  forcePseudoState(
    nodeId: number,
    forcedPseudoClasses: readonly string[] | null | undefined,
    callback?: (error: string | null) => void,
  ): void {
    CSSAgent.forcePseudoState(nodeId, forcedPseudoClasses ?? [], callback);
  }

  /** Also for whoever changes the media that the page believes to be on. */
  mediaQueryResultChanged(): void {
    this._styleLoader.reset();
    this.dispatchEventToListeners('MediaQueryResultChanged');
  }

  // Edits

  /** What changes while one is under way is most likely its doing. */
  get isEditUnderWay(): boolean {
    return this._pendingCommandsMajorState.length > 0;
  }

  /** The new rule knows which of its selectors match the node. Without that node the edit is done, yet fails. */
  setRuleSelector(
    ruleId: CSSItemId,
    nodeId: number,
    newSelector: string,
    successCallback: RuleCallback,
    failureCallback: () => void,
  ): void {
    CSSAgent.setRuleSelector(
      ruleId,
      newSelector,
      this._beginRuleEdit(nodeId, successCallback, failureCallback),
    );
  }

  /** Adds an empty rule to the node's document. */
  addRule(
    nodeId: number,
    selector: string,
    successCallback: RuleCallback,
    failureCallback: () => void,
  ): void {
    CSSAgent.addRule(nodeId, selector, this._beginRuleEdit(nodeId, successCallback, failureCallback));
  }

  /** Answers with the text that the sheet has when the question arrives; null if that cannot be had. */
  getStyleSheetText(styleSheetId: string, callback?: (text: string | null) => void): void {
    CSSAgent.getStyleSheetText(styleSheetId, (error, value: unknown) => {
      const text = !error && typeof value === 'string' ? value : null;
      if (text !== null) this.dispatchEventToListeners('StyleSheetTextKnown', { styleSheetId, text });
      callback?.(text);
    });
  }

  /** A step of the undo, unless the sheet has that text already, as when a file is saved after a pause in typing. */
  setStyleSheetText(
    styleSheetId: string,
    newText: string,
    majorChange: boolean,
    callback?: (error: string | null) => void,
  ): void {
    const isRepeated = this._lastSetText?.styleSheetId === styleSheetId && this._lastSetText.text === newText;
    const reply = this._beginEdit(majorChange, error => {
      if (!error && !isRepeated) this._endStep();
      if (!error) {
        this._lastSetText = { styleSheetId, text: newText };
        this.dispatchEventToListeners('StyleSheetTextKnown', this._lastSetText);
      }
      callback?.(error);
    });
    CSSAgent.setStyleSheetText(styleSheetId, newText, reply);
    this.dispatchEventToListeners('StyleSheetTextReplaced', styleSheetId);
  }

  /** To be called right before an edit is sent; gives the handler for its reply. */
  _beginEdit(majorChange: boolean, callback: ReplyCallback): ReplyCallback {
    const endStep = Velsor.domAgent.beginStep();
    this._commandSent(majorChange, 1);
    return (error, ...values) => {
      this._isStepOpen = endStep();
      this._commandAnswered();
      callback(error, ...values);
    };
  }

  /** To be called by the handler of an edit that has succeeded and is a step of the undo. */
  _endStep(): void {
    if (this._isStepOpen) Velsor.domAgent.markUndoableState();
    this._isStepOpen = false;
  }

  private _commandSent(majorChange: boolean, changeCount: number): void {
    this._pendingCommandsMajorState.push(majorChange);
    this._changesToCome += changeCount;
  }

  private _commandAnswered(): void {
    this._pendingCommandsMajorState.pop();
    this._changesToCome = Math.min(this._changesToCome, this._pendingCommandsMajorState.length);
  }

  private _beginRuleEdit(nodeId: number, successCallback: RuleCallback, failureCallback: () => void) {
    return this._beginEdit(true, (error, payload: unknown) => {
      const rule = !error && isRecord(payload) ? CSSRule.parsePayload(payload) : undefined;
      if (!rule?.id) {
        failureCallback();
        return;
      }
      this._endStep();
      const documentId = Velsor.domAgent.nodeForId(nodeId)?.ownerDocument?.id;
      if (documentId === undefined) failureCallback();
      else computeMatchingSelectors(rule, nodeId, documentId, successCallback);
    });
  }

  _fireStyleSheetChanged(styleSheetId: string): void {
    this._lastSetText = undefined;
    this._styleLoader.reset();
    const majorChange = this._pendingCommandsMajorState.at(-1);
    if (!styleSheetId) return;
    if (majorChange !== undefined)
      this.dispatchEventToListeners('StyleSheetChanged', { styleSheetId, majorChange });
    if (this._changesToCome === Infinity)
      this.dispatchEventToListeners('StyleSheetTextReplaced', styleSheetId);
    if (this._changesToCome) this._changesToCome--;
    else this.dispatchEventToListeners('StyleSheetChangedByPage', styleSheetId);
  }

  // The sheets

  styleSheetHeaderForId(id: string | null | undefined): CSSStyleSheetHeader | undefined {
    return id ? this._styleSheets.forId(id) : undefined;
  }

  styleSheetHeaders(): CSSStyleSheetHeader[] {
    return this._styleSheets.all();
  }

  /** Frame by frame, each in the order of their coming. */
  styleSheetHeadersForURL(url: string): CSSStyleSheetHeader[] {
    return [...this._styleSheets.byFrameForURL(url).values()].flat();
  }

  styleSheetIdsForURL(url: string): string[] {
    return this.styleSheetHeadersForURL(url).map(header => header.id);
  }

  styleSheetIdsByFrameIdForURL(url: string): Map<string, string[]> {
    const frames = [...this._styleSheets.byFrameForURL(url)];
    return new Map(frames.map(([frameId, headers]) => [frameId, headers.map(header => header.id)]));
  }

  /** A sheet whose id is taken replaces the one that has it. */
  _styleSheetAdded(header: CSSStyleSheetHeader): void {
    if (this._styleSheets.forId(header.id)) this._styleSheetRemoved(header.id);
    this._styleSheets.add(header);
    this._styleLoader.reset();
    this.dispatchEventToListeners('StyleSheetAdded', header);
    // Sheets are reported only where styles are on, whatever has become of the reply that says so.
    this._wasEnabled();
  }

  _styleSheetRemoved(id: string): void {
    const header = this._styleSheets.forId(id);
    console.assert(header, `No style sheet has the id "${id}"`);
    if (!header) return;
    this._styleSheets.delete(header);
    this._styleLoader.reset();
    this.dispatchEventToListeners('StyleSheetRemoved', header);
  }

  // Places in the sheets

  /** Through the first sheet of that address that has a place for it. */
  rawLocationToUILocation({ url, lineNumber, columnNumber }: CSSLocation): UILocation | null {
    for (const header of this.styleSheetHeadersForURL(url)) {
      const uiLocation = header.rawLocationToUILocation(lineNumber, columnNumber);
      if (uiLocation) return uiLocation;
    }
    return null;
  }

  /** Without a known sheet the delegate is first called when a sheet of the location's address comes. */
  createLiveLocation(
    styleSheetId: string | null | undefined,
    rawLocation: CSSLocation | null | undefined,
    updateDelegate: LiveLocationDelegate,
  ): CSSLiveLocation | null {
    if (!rawLocation) return null;
    return new CSSLiveLocation(this, this.styleSheetHeaderForId(styleSheetId), rawLocation, updateDelegate);
  }

  updateLocations(): void {
    for (const header of this.styleSheetHeaders()) header.updateLocations();
  }

  // Named flows

  /** At once when the document's flows have been fetched before. */
  getNamedFlowCollectionAsync(
    documentNodeId: number,
    callback: (flows: NamedFlowCollection | null) => void,
  ): void {
    const cached = this._namedFlowCollections.get(documentNodeId);
    if (cached) {
      callback(cached);
      return;
    }
    CSSAgent.getNamedFlowCollection(documentNodeId, (error, namedFlows: unknown) => {
      const payloads = recordsOf<NamedFlow>(namedFlows);
      const collection = !error && payloads ? new NamedFlowCollection(payloads) : null;
      if (collection) this._namedFlowCollections.set(documentNodeId, collection);
      callback(collection);
    });
  }

  getFlowByNameAsync(
    documentNodeId: number,
    flowName: string,
    callback: (flow: NamedFlow | null) => void,
  ): void {
    this.getNamedFlowCollectionAsync(documentNodeId, flows => callback(flows?.flowByName(flowName) ?? null));
  }

  _namedFlowChanged(
    eventType: 'NamedFlowCreated' | 'RegionLayoutUpdated' | 'RegionOversetChanged',
    flow: NamedFlow,
  ): void {
    const collection = this._namedFlowCollections.get(flow.documentNodeId);
    if (!collection) return;
    collection.namedFlowMap.set(flow.name, flow);
    this.dispatchEventToListeners(eventType, flow);
  }

  _namedFlowRemoved(documentNodeId: number, flowName: string): void {
    const collection = this._namedFlowCollections.get(documentNodeId);
    if (!collection) return;
    collection.namedFlowMap.delete(flowName);
    this.dispatchEventToListeners('NamedFlowRemoved', { documentNodeId, flowName });
  }
}

/** The reply to a rule's edit does not say which selectors match, so the document is asked for each. */
function computeMatchingSelectors(
  rule: CSSRule,
  nodeId: number,
  documentId: number,
  callback: RuleCallback,
): void {
  const matching: number[] = [];
  const barrier = new CallbackBarrier();
  rule.selectors.forEach(({ value }, index) => {
    const note = (nodeIds?: number[]) => {
      if (nodeIds?.includes(nodeId)) matching.push(index);
    };
    Velsor.domAgent.querySelectorAll(documentId, value, barrier.createCallback(note));
  });
  barrier.callWhenDone(() => {
    rule.matchingSelectors = matching;
    callback(rule);
  });
}
