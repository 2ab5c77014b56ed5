import { CSSMetadata } from '../../css/css-metadata.ts';
import type { CSSProperty } from '../../css/records/css-property.ts';
import type { CSSRule } from '../../css/records/css-rule.ts';
import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import { CSSStyleSheet } from '../../css/records/css-style-sheet.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import { longestWait } from '../../foundation/edit-queue.ts';
import { createChild, createElementWithClass } from '../../foundation/page/elements.ts';
import { consume } from '../../foundation/page/events.ts';
import { isComposing } from '../../foundation/page/keys.ts';
import { TextRange } from '../../foundation/text/text-range.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { EditingConfig, isBeingEdited, type MoveDirection, startEditing } from '../../ui/input/editing.ts';
import { KeyboardShortcut } from '../../ui/input/keyboard-shortcut.ts';
import { keepKeysForNextField } from '../../ui/input/type-ahead.ts';
import type { Linkifier } from '../../ui/link/linkifier.ts';
import { PropertiesSection } from '../../ui/tree/section/properties-section.ts';
import { isBrowserRule, ruleEntry, type StyleRuleEntry } from '../cascade/style-rule-entry.ts';
import { StylePropertyTreeElement } from '../rows/style-property-tree-element.ts';
import { createMediaElement, createMediaEnd, createRuleOrigin, showInSources } from './rule-origin.ts';
import type { SectionPane } from './section-pane.ts';
import { foldedDeclarations, writtenDeclarations } from './shown-declarations.ts';
import './sections.css';

/** One block of the Styles pane, drawn as a rule would be written, and edited by clicking into it. */
export class StylePropertiesSection extends PropertiesSection {
  readonly editable: boolean;
  /** A click with the command key opens the source. */
  readonly navigable: boolean;
  /** Its selector has been edited so that it does not match any more. */
  noAffect = false;
  /** The sheet has changed as a whole since the rule was read. */
  isOutdated = false;
  /** The shorthands whose longhands the user has unfolded, as rows that are made anew take them up. */
  private _unfoldedNames: ReadonlySet<string>;
  /** Runs once, after the next `update`: where a commit moves on to, when the rows have been made anew. */
  _afterUpdate: (() => void) | undefined;

  private readonly _selectorRefElement = createElementWithClass('div', 'subtitle');
  private readonly _selectorElement = createElementWithClass('span');
  private _mediaElements: HTMLElement[] = [];
  /** Where the selector stood when the links were made. */
  private _linkedPlace: TextRange | undefined;
  /** Whose rule or inline style it is: the selected element, or an ancestor. */
  private readonly _node: DOMNode | undefined;
  private _willCauseCancelEditing = false;
  private _changesUnderWay = 0;
  private readonly _waitingSteps: (() => void)[] = [];

  constructor(
    readonly pane: SectionPane,
    public styleRule: StyleRuleEntry,
    unfoldedNames: ReadonlySet<string> = new Set(),
  ) {
    super();
    this._unfoldedNames = unfoldedNames;
    const { rule, media = [], editable, sourceURL, parentNode = pane.node } = styleRule;
    const isOfBrowser = Boolean(rule && isBrowserRule(rule));
    this._node = parentNode;
    this.editable = editable;
    this.navigable = !isOfBrowser && Boolean(rule?.id && sourceURL);

    const { classList } = this.element;
    classList.add('styles-section', 'matched-styles', 'monospace');
    classList.toggle('user-rule', isOfBrowser);
    classList.toggle('show-inherited', this.isInherited);
    classList.toggle('navigable', this.navigable);
    classList.toggle('read-only', !editable);
    this.titleElement.classList.toggle('styles-selector', Boolean(rule));
    this.propertiesElement.classList.remove('properties-tree');

    const selectorContainer = createChild(this.titleElement, 'div');
    selectorContainer.append(this._selectorRefElement, this._selectorElement);
    createChild(selectorContainer, 'span').textContent = ' {';
    createChild(this.element, 'div').append('}', createMediaEnd(media));
    this._drawLinks();
    this._markSelectorMatches();

    this._selectorElement.addEventListener('click', event => this._handleSelectorClick(event));
    selectorContainer.addEventListener('click', event => {
      if (event.target === selectorContainer) this.addPropertyOnClick(() => 0);
    });
    this.element.addEventListener('click', event => this._handleEmptySpaceClick(event));
    // Before the row hears of it, whose editor may close at once.
    this.element.addEventListener('mousedown', event => this._notePress(event), true);
  }

  get rule(): CSSRule | undefined {
    return this.styleRule.rule;
  }

  get isInherited(): boolean {
    return Boolean(this.styleRule.parentNode);
  }

  isInlineStyleOf(node: DOMNode): boolean {
    return !this.rule && !this.isBlank && node === this._node;
  }

  get isBeingEdited(): boolean {
    return !this.isSettled || this.pane.marks.isEditingIn(this.element);
  }

  /** Its rule does not exist yet. */
  get isBlank(): boolean {
    return false;
  }

  /** Without the longhands under them. */
  get rows(): StylePropertyTreeElement[] {
    return this.propertiesTreeOutline.children as StylePropertyTreeElement[];
  }

  /** Whose check box keys have led to. */
  get rowWithKeys(): StylePropertyTreeElement | undefined {
    return this.rows.find(row => row.hasKeysAtCheckbox);
  }

  override collapse(): void {}

  override onpopulate(): void {
    const { style } = this.styleRule;
    const declarations =
      this.editable && style.range ? writtenDeclarations(style) : foldedDeclarations(style);
    for (const property of declarations) {
      const row = new StylePropertyTreeElement(this, property);
      this.propertiesTreeOutline.appendChild(row);
      if (this._unfoldedNames.has(row.name)) row.expand();
    }
  }

  unfoldedNames(): ReadonlySet<string> {
    return new Set(this.rows.filter(row => row.expanded).map(row => row.name));
  }

  /** Shows what the last run of the cascade has found; a full update makes the rows anew. */
  update(full: boolean): void {
    this._markSelectorMatches();
    if (full) {
      this.pane.marks.cancelEditIn(this.propertiesElement);
      this._unfoldedNames = this.unfoldedNames();
      const { rowWithKeys } = this;
      this.propertiesTreeOutline.removeChildren();
      this.populated = false;
      this.afterUpdate();
      rowWithKeys?.returnKeysToCheckbox();
    } else {
      for (const row of this.rows) row.updateOverloaded();
    }
  }

  afterUpdate(): void {
    const step = this._afterUpdate;
    this._afterUpdate = undefined;
    step?.();
  }

  /**
   * To be called before each edit, since edits name a declaration by its index, and a rule by its place in the sheet:
   * gives the block as the page has it by now, or null when it has gone. A page that animates an element changes its
   * inline style in every frame, so that is always read.
   */
  readStyle(callback: (style: CSSStyleDeclaration | null) => void): void {
    const { rule, style } = this.styleRule;
    if (!rule) {
      Velsor.cssModel.getInlineStylesAsync(this._node?.id ?? 0, inlineStyle => {
        if (inlineStyle?.id) this.replaceStyle(inlineStyle);
        callback(inlineStyle?.id ? inlineStyle : null);
      });
    } else if (!this.isOutdated || !rule.id) {
      callback(style);
    } else {
      this.isOutdated = false;
      CSSStyleSheet.createForId(rule.id.styleSheetId, sheet => {
        const present = sheet && rule.successorAmong(sheet.rules);
        if (present) this._takeMovedRule(present, rule);
        else this.isOutdated = true;
        callback(present?.style ?? null);
      });
    }
  }

  private _takeMovedRule(present: CSSRule, former: CSSRule): void {
    present.matchingSelectors = former.matchingSelectors;
    this.styleRule = { ...this.styleRule, rule: present };
    this.replaceStyle(present.style);
  }

  /** Takes the style that an edit of this one has been answered with. */
  takeEditedStyle(style: CSSStyleDeclaration): void {
    this.pane.followEdit(this.rule, this.styleRule.style.range, style.range);
    this.replaceStyle(style);
  }

  /** Takes the style that the backend has answered with. */
  replaceStyle(style: CSSStyleDeclaration): void {
    style.parentRule = this.rule;
    this.styleRule.style = style;
    if (this.rule) this.rule.style = style;
  }

  /** Which of these blocks, as the page has them by now, is the one that the section shows. */
  findEntry(entries: readonly StyleRuleEntry[]): StyleRuleEntry | undefined {
    const { rule, selectorText } = this.styleRule;
    if (!rule) return entries.find(entry => !entry.rule && entry.selectorText === selectorText);
    if (!this.isOutdated)
      return entries.find(entry => JSON.stringify(entry.rule?.id) === JSON.stringify(rule.id));
    const present = rule.successorAmong(entries.flatMap(entry => entry.rule ?? []));
    return present && entries.find(entry => entry.rule === present);
  }

  /**
   * For a section that goes on while those around it are made anew: the page has told that it applies to the element, and
   * by which selectors. The declarations stay as they are, since the user is at work on them.
   */
  takeMatches({ rule }: StyleRuleEntry): void {
    if (this.rule && rule) this.rule.matchingSelectors = rule.matchingSelectors;
    this.markNoAffect(false);
  }

  /** True for a declaration of an ancestor that does *not* reach the element. */
  isPropertyInherited(name: string): boolean {
    return this.isInherited && !CSSMetadata.isPropertyInherited(name);
  }

  /** A shorthand has lost only when all of its longhands have. */
  isPropertyOverloaded(name: string, isShorthand = false): boolean {
    const { usedProperties, style } = this.styleRule;
    if (!usedProperties || this.noAffect || this.isPropertyInherited(name)) return false;
    const isUsed = (property: Pick<CSSProperty, 'name'>) =>
      usedProperties.has(CSSMetadata.canonicalPropertyName(property.name));
    return !isUsed({ name }) && !(isShorthand && style.longhandProperties(name).some(isUsed));
  }

  _createRuleOriginNode(linkifier: Linkifier): Node | string {
    return createRuleOrigin(this.rule, linkifier);
  }

  /** For a rule that may have moved in its sheet. */
  updateLinks(): void {
    if (this._linkedPlace !== this._place) this._drawLinks();
  }

  private get _place(): TextRange | undefined {
    return this.rule?.selectors[0]?.range;
  }

  private _drawLinks(): void {
    const { linkifier } = this.pane;
    this._linkedPlace = this._place;
    this._selectorRefElement.replaceChildren(this._createRuleOriginNode(linkifier));
    for (const element of this._mediaElements) element.remove();
    const queries = this.styleRule.media?.toReversed() ?? [];
    this._mediaElements = queries.map(query => createMediaElement(query, linkifier));
    this.titleElement.prepend(...this._mediaElements);
  }

  private _markSelectorMatches(): void {
    const element = this._selectorElement;
    if (isBeingEdited(element)) return;
    const { selectors = [], matchingSelectors } = this.rule ?? {};
    element.classList.toggle('selector', Boolean(matchingSelectors));
    element.textContent = matchingSelectors ? '' : this.styleRule.selectorText;
    if (!matchingSelectors) return;
    selectors.forEach(({ value }, index) => {
      if (index) element.append(', ');
      const span = createChild(element, 'span', 'simple-selector');
      span.classList.toggle('selector-matches', matchingSelectors.includes(index));
      span.textContent = value;
    });
  }

  // Changes under way

  /**
   * Returns what is to be called when the change has been answered and is shown. If that takes too long, nobody knows
   * what the page has: this section then makes way for one that shows it. Not while the phone is silent altogether: it
   * may be asleep, and then answers in order.
   */
  beginChange(): () => void {
    const endUserOperation = this.pane.marks.beginUserOperation();
    const giveUp = () => {
      endUserOperation();
      this.pane.requestRebuild();
    };
    const timer = setTimeout(() => {
      Velsor.cssModel.getMatchedStylesAsync(this.pane.node?.id ?? 0, false, false, giveUp);
    }, longestWait);
    this._changesUnderWay++;
    return () => {
      clearTimeout(timer);
      this._changesUnderWay--;
      while (this.isSettled && this._waitingSteps.length) this._waitingSteps.shift()?.();
      endUserOperation();
    };
  }

  /**
   * False while a change is under way. Its reply brings new rows, and until then the indices of the old may be
   * wrong.
   */
  get isSettled(): boolean {
    return !this._changesUnderWay;
  }

  /**
   * For what a click asks for. It is the user's newer wish, so it takes the place of a move to the next field. A field
   * that has not opened by the next press does not open any more: what is typed then is meant for another.
   */
  whenSettled(step: () => void, opensField = true): void {
    if (this.isSettled) {
      step();
      return;
    }
    this._afterUpdate = undefined;
    let isWanted = true;
    const typeKeptKeys = keepKeysForNextField(() => {
      isWanted = !opensField;
    });
    const run = () => {
      if (isWanted) step();
    };
    this._waitingSteps.push(run, typeKeptKeys);
  }

  /**
   * To be called when a change has begun after which the editor moves on: what is typed meanwhile goes to the next
   * field. The move is given up when the user turns to something else.
   */
  keepKeysForMove(direction: MoveDirection, giveUpMove: () => void): void {
    if (!direction || this.isSettled) return;
    // The field that has closed gave the focus back, mostly to the tree of elements. If no field opens, the user may
    // still be typing, and there Backspace would delete a node.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    this._waitingSteps.push(keepKeysForNextField(giveUpMove));
  }

  /** A late reply opens no field when the user is in another one, or elsewhere. */
  get mayStartEditing(): boolean {
    return this.editable && this.pane.mayStartEditing && this.element.isConnected;
  }

  /** An opened field may move its text from under the pointer: the second half of the double click does not close it. */
  private _notePress(event: MouseEvent): void {
    this._willCauseCancelEditing = this.pane.marks.isEditingStyle;
    const isBesideField = !document.activeElement?.contains(event.target as Node);
    if (this._willCauseCancelEditing && event.detail > 1 && isBesideField) event.preventDefault();
  }

  // Adding declarations

  /** Not for a click whose press has ended an edit. `place` gives the index; by default the end. */
  addPropertyOnClick(place?: () => number | undefined): void {
    if (!this._willCauseCancelEditing) this.whenSettled(() => this.editNewProperty(place?.()));
  }

  editNewProperty(index?: number): void {
    if (!this.mayStartEditing || this.isBlank) return;
    const property = this.styleRule.style.newBlankProperty(index);
    const row = new StylePropertyTreeElement(this, property, true);
    this.propertiesTreeOutline.insertChild(row, property.index);
    row.startEditing('name');
  }

  /** Clicks on the header and on the rows do not come this far. */
  private _handleEmptySpaceClick(event: MouseEvent): void {
    if (window.getSelection()?.isCollapsed === false) return;
    this.addPropertyOnClick();
    consume(event);
  }

  // The selector

  private _handleSelectorClick(event: MouseEvent): void {
    const index = [...this._selectorElement.children].indexOf(event.target as Element);
    const { rule } = this;
    if (rule && index >= 0 && this.navigable && KeyboardShortcut.eventHasCtrlOrMeta(event)) {
      const line = rule.lineNumberInSource(index);
      showInSources(rule.header()?.rawLocationToUILocation(line, rule.columnNumberInSource(index)));
      return;
    }
    consume(event, true);
    this.whenSettled(() => {
      if (this.rule) this.startEditingSelector();
      else if (!this.rows.length) this.editNewProperty();
    });
  }

  startEditingSelector(): void {
    if (!this.mayStartEditing || !(this.isBlank || this.rule?.id)) return;
    const element = this._selectorElement;
    element.scrollIntoView({ block: 'nearest' });
    element.textContent = this.styleRule.selectorText;
    const endEdit = this.pane.marks.beginEdit({ element, cancel: () => session?.cancel() });
    let direction: MoveDirection = '';
    const config = new EditingConfig(
      (_element, newText, oldText) => {
        endEdit();
        this.editingSelectorCommitted(newText.trim(), oldText, direction);
      },
      () => {
        endEdit();
        this.editingSelectorCancelled();
      },
    );
    // Left to the browser, Tab would take the focus to the next link while the next field waits for a reply.
    config.setCustomFinishHandler(event => {
      if (isComposing(event)) return undefined;
      if (event.key === 'Tab') direction = event.shiftKey ? 'backward' : 'forward';
      // A new rule has no declaration yet, and that is what the user types next.
      if (event.key === 'Enter' && this.isBlank) direction = 'forward';
      if (direction || event.key === 'Enter') return 'commit';
      return event.key === 'Escape' ? 'cancel' : undefined;
    });
    const session = startEditing(element, config);
    window.getSelection()?.selectAllChildren(element);
  }

  /** A selector that is refused falls back without a word, and the editor moves on all the same. */
  protected editingSelectorCommitted(newText: string, oldText: string, direction: MoveDirection): void {
    const ruleId = this.rule?.id;
    if (!ruleId || newText === oldText) {
      this._moveEditorFromSelector(direction);
      return;
    }
    const endChange = this.beginChange();
    let nextMove = direction;
    const finish = () => {
      this._moveEditorFromSelector(nextMove);
      endChange();
    };
    const accept = (rule: CSSRule) => {
      this._takeRule(rule);
      this.pane._refreshUpdate();
      finish();
      this.pane.requestOrder();
    };
    this.keepKeysForMove(direction, () => {
      nextMove = '';
    });
    this.readStyle(style => {
      const presentId = style && this.rule?.id;
      if (presentId) Velsor.cssModel.setRuleSelector(presentId, this._node?.id ?? 0, newText, accept, finish);
      else finish();
    });
  }

  protected editingSelectorCancelled(): void {
    this._markSelectorMatches();
  }

  protected _takeRule(rule: CSSRule): void {
    this.pane.followEdit(this.rule, rangeOfSelectors(this.rule), rangeOfSelectors(rule));
    const { media } = this.styleRule;
    this.styleRule = { ...this.styleRule, ...ruleEntry(rule), media: rule.media ?? media };
    this.markNoAffect(!rule.matchingSelectors?.length);
    this._drawLinks();
  }

  markNoAffect(noAffect: boolean): void {
    this.noAffect = noAffect;
    this.element.classList.toggle('no-affect', noAffect);
  }

  // Moving through the pane with the keyboard

  /** A block without a rule has no selector to edit, and passes the editor on. */
  enterAtSelector(direction: MoveDirection): void {
    if (this.rule) this.startEditingSelector();
    else this._moveEditorFromSelector(direction);
  }

  protected _moveEditorFromSelector(direction: MoveDirection): void {
    this._markSelectorMatches();
    if (direction === 'backward') this.previousEditableSibling()?.editNewProperty();
    if (direction !== 'forward') return;
    const first = this.rows.find(row => !row.inherited);
    if (first) first.startEditing('name');
    else this.editNewProperty();
  }

  /** After the last section comes the first. */
  nextEditableSibling(): StylePropertiesSection | undefined {
    return editableFrom(this.nextSibling, 'nextSibling') ?? editableFrom(this.firstSibling, 'nextSibling');
  }

  previousEditableSibling(): StylePropertiesSection | undefined {
    const step = 'previousSibling';
    return editableFrom(this.previousSibling, step) ?? editableFrom(this.lastSibling, step);
  }
}

function rangeOfSelectors(rule: CSSRule | undefined): TextRange | undefined {
  const [first, last] = [rule?.selectors[0]?.range, rule?.selectors.at(-1)?.range];
  return first && last && new TextRange(first.startLine, first.startColumn, last.endLine, last.endColumn);
}

function editableFrom(
  start: PropertiesSection['nextSibling'],
  step: 'nextSibling' | 'previousSibling',
): StylePropertiesSection | undefined {
  for (let section = start; section; section = section[step]) {
    if (section instanceof StylePropertiesSection && section.editable) return section;
  }
  return undefined;
}
