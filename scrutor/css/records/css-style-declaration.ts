import type { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { CSSAgent } from '../../protocol/agents.ts';
import { incompleteReply, isRecord, optionalTextOf, textOf, type Unread } from '../../protocol/foreign.ts';
import { CSSMetadata } from '../css-metadata.ts';
import { CSSProperty } from './css-property.ts';
import type { CSSRule } from './css-rule.ts';
import {
  type CSSItemId,
  entriesOf,
  itemIdOf,
  type PropertyPayload,
  rangeOf,
  type ShorthandPayload,
  type StylePayload,
} from './payloads.ts';

/** Receives the whole style after an edit, without a parent rule; null when the edit was refused. */
export type StyleCallback = (style: CSSStyleDeclaration | null) => void;

/** The body of a rule, the inline style of an element, or a computed style. Edits answer with a new one. */
export class CSSStyleDeclaration {
  /** A style without one cannot be edited. */
  readonly id: CSSItemId | undefined;
  readonly width: string;
  readonly height: string;
  range: TextRange | undefined;
  readonly cssText: string | undefined;
  parentRule: CSSRule | undefined;
  readonly allProperties: readonly CSSProperty[];
  private readonly _shorthandValues: Map<string, string>;
  private readonly _liveProperties = new Map<string, CSSProperty>();

  private constructor(payload: Unread<StylePayload>) {
    this.id = itemIdOf(payload.styleId);
    this.width = textOf(payload.width);
    this.height = textOf(payload.height);
    this.range = rangeOf(payload.range);
    this.cssText = optionalTextOf(payload.cssText);
    this._shorthandValues = CSSStyleDeclaration.buildShorthandValueMap(payload.shorthandEntries);
    this.allProperties = entriesOf<PropertyPayload>(payload.cssProperties).map((property, index) =>
      CSSProperty.parsePayload(this, index, property),
    );
    for (const property of this.allProperties) {
      if (property.isLive) this._liveProperties.set(property.name, property);
    }
  }

  static parsePayload(payload: Unread<StylePayload>): CSSStyleDeclaration {
    return new CSSStyleDeclaration(payload);
  }

  static parseComputedStylePayload(payload: unknown): CSSStyleDeclaration {
    return new CSSStyleDeclaration({ cssProperties: payload });
  }

  static buildShorthandValueMap(entries: unknown): Map<string, string> {
    return new Map(
      entriesOf<ShorthandPayload>(entries).map(({ name, value }) => [textOf(name), textOf(value)]),
    );
  }

  /** Of several of one name the last. */
  getLiveProperty(name: string): CSSProperty | null {
    return this._liveProperties.get(name) ?? null;
  }

  getPropertyValue(name: string): string {
    return this.getLiveProperty(name)?.value ?? '';
  }

  getPropertyPriority(name: string): string {
    return this.getLiveProperty(name)?.priority ?? '';
  }

  isPropertyImplicit(name: string): boolean {
    return this.getLiveProperty(name)?.implicit ?? false;
  }

  /** The live properties that the shorthand stands for. */
  longhandProperties(name: string): CSSProperty[] {
    const longhands = CSSMetadata.cssPropertiesMetainfo.longhands(name) ?? [];
    return longhands.flatMap(longhand => this.getLiveProperty(longhand) ?? []);
  }

  shorthandValue(name: string): string | undefined {
    return this._shorthandValues.get(name);
  }

  propertyAt(index: number): CSSProperty | null {
    return this.allProperties[index] ?? null;
  }

  /** The declaration that was this one when the style was another: of its name, the one most like it. */
  successorOf(former: CSSProperty): CSSProperty | undefined {
    const distance = ({ index, value }: CSSProperty) =>
      Math.abs(index - former.index) + (value === former.value ? 0 : this.allProperties.length);
    return this.allProperties
      .filter(({ name, styleBased }) => name === former.name && styleBased === former.styleBased)
      .sort((a, b) => distance(a) - distance(b))[0];
  }

  /** Where a declaration goes that is to be the last of the style's text. */
  pastLastSourcePropertyIndex(): number {
    return this.allProperties.findLastIndex(property => property.active || property.disabled) + 1;
  }

  /** A declaration that is not in the style until its text is set. */
  newBlankProperty(index = this.pastLastSourcePropertyIndex()): CSSProperty {
    return new CSSProperty(this, index, '', '', '', 'active', true, false, '');
  }

  /** A major change, but no step of the undo. Throws where the style cannot be edited. */
  insertPropertyAt(index: number, name: string, value: string, callback?: StyleCallback): void {
    CSSAgent.setPropertyText(
      this._editableId(),
      index,
      `${name}: ${value};`,
      false,
      this._beginOwnEdit(callback),
    );
  }

  appendProperty(name: string, value: string, callback?: StyleCallback): void {
    this.insertPropertyAt(this.allProperties.length, name, value, callback);
  }

  /** Replaces all declarations; otherwise as `insertPropertyAt`. */
  setText(text: string, callback?: StyleCallback): void {
    const id = this._editableId();
    if (this.cssText === undefined) callback?.(null);
    else CSSAgent.setStyleText(id, text, this._beginOwnEdit(callback));
  }

  /**
   * Tells the model that an edit of this style is about to be sent, and gives the handler for its reply. A style that
   * could not be edited again is no answer.
   */
  _beginEdit(majorChange: boolean, callback: (style: CSSStyleDeclaration | null, error?: string) => void) {
    return Velsor.cssModel._beginEdit(majorChange, (error, payload) => {
      const style = !error && isRecord(payload) ? new CSSStyleDeclaration(payload) : undefined;
      if (!style?.id) {
        callback(null, error ?? incompleteReply);
        return;
      }
      if (majorChange) style._endSmallChanges();
      callback(style);
    });
  }

  /**
   * No further small change follows for now: the sheet's file can have the text at once. After an edit that was taken back
   * it is what it was before.
   */
  _endSmallChanges(isTakenBack = false): void {
    if (!this.id) return;
    const { styleSheetId } = this.id;
    Velsor.cssModel.dispatchEventToListeners('StyleCommitted', { styleSheetId, isTakenBack });
  }

  private _beginOwnEdit(callback: StyleCallback | undefined) {
    return this._beginEdit(true, (style, error) => {
      if (error && callback) console.error(error);
      callback?.(style);
    });
  }

  private _editableId(): CSSItemId {
    if (!this.id) throw new Error('No style id');
    return this.id;
  }
}
