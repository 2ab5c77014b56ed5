/*
 * Translates the backend's messages about style sheets and named flows into calls on the style
 * model. Arguments arrive as unknown values and are checked or converted here, before the model
 * gets them. Where an object is expected, a message without a record is dropped silently.
 */
import { isRecord, numberOf, textOf } from '../protocol/foreign.ts';
import type { Dispatcher } from '../protocol/signatures.ts';
import type { CSSStyleModel } from './css-style-model.ts';
import { CSSStyleSheetHeader } from './records/css-style-sheet-header.ts';
import { NamedFlow } from './records/named-flow.ts';

/** Receives what the backend tells of the style sheets. */
export class CSSDispatcher implements Dispatcher<'CSS'> {
  constructor(private readonly _model: CSSStyleModel) {}

  mediaQueryResultChanged(): void {
    this._model.mediaQueryResultChanged();
  }

  styleSheetChanged(styleSheetId: unknown): void {
    this._model._fireStyleSheetChanged(textOf(styleSheetId));
  }

  styleSheetAdded(header: unknown): void {
    // A header without an id is dropped too, since later messages name the sheet by its id alone.
    if (isRecord(header) && header.styleSheetId)
      this._model._styleSheetAdded(new CSSStyleSheetHeader(header));
  }

  styleSheetRemoved(styleSheetId: unknown): void {
    this._model._styleSheetRemoved(textOf(styleSheetId));
  }

  /**
   * Creation and both kinds of update hand over the whole flow and differ just in the event name.
   */
  namedFlowCreated(flow: unknown): void {
    if (isRecord(flow)) this._model._namedFlowChanged('NamedFlowCreated', NamedFlow.parsePayload(flow));
  }

  /**
   * No flow comes with a removal: the document node and the name together identify it.
   */
  namedFlowRemoved(documentNodeId: unknown, flowName: unknown): void {
    this._model._namedFlowRemoved(numberOf(documentNodeId, 0), textOf(flowName));
  }

  regionLayoutUpdated(flow: unknown): void {
    if (isRecord(flow)) this._model._namedFlowChanged('RegionLayoutUpdated', NamedFlow.parsePayload(flow));
  }

  regionOversetChanged(flow: unknown): void {
    if (isRecord(flow)) this._model._namedFlowChanged('RegionOversetChanged', NamedFlow.parsePayload(flow));
  }
}
