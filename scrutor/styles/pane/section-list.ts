import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import { remove } from '../../foundation/lists.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { linkifyNodeReference } from '../../nodes/node-labels.ts';
import { PseudoIdNames } from '../cascade/pseudo-id-names.ts';
import {
  inheritedEntries,
  type NodeStyles,
  ownEntries,
  ruleEntries,
  type StyleRuleEntry,
} from '../cascade/style-rule-entry.ts';
import { markUsedProperties } from '../cascade/used-properties.ts';
import { ComputedStylePropertiesSection } from '../sections/computed-style-properties-section.ts';
import type { SectionPane } from '../sections/section-pane.ts';
import { StylePropertiesSection } from '../sections/style-properties-section.ts';

/** What the Styles pane and the computed pane show of one element. */
export class SectionList {
  readonly element = createElementWithClass('div', 'styles-sections');
  /** The element whose styles these are; the selection may be ahead of it. */
  node: DOMNode | undefined;
  /** The element's own blocks, then those of its ancestors. */
  private _sections: StylePropertiesSection[] = [];
  /** Each pseudo element has a cascade of its own. */
  private _pseudoGroups: StylePropertiesSection[][] = [];
  private _computedSection: ComputedStylePropertiesSection | undefined;
  /** While the same element's sections are made anew: what the user has unfolded in the old ones, by selector. */
  private _unfolded = new Map<string, ReadonlySet<string>[]>();

  constructor(
    private readonly _pane: SectionPane,
    private readonly _computedContainer: HTMLElement,
  ) {}

  clear(): void {
    this._pane.marks.clear();
    this._pane.linkifier.reset();
    this._computedSection?.dispose();
    this.element.replaceChildren();
    this._computedContainer.replaceChildren();
    this.node = undefined;
    this._sections = [];
    this._pseudoGroups = [];
    this._computedSection = undefined;
  }

  rebuild(styles: NodeStyles, computedStyle: CSSStyleDeclaration | null): void {
    const isSameNode = this.node === styles.node;
    this._unfolded = isSameNode ? this._unfoldedNames() : new Map();
    const expandedNames = isSameNode ? this._computedSection?.expandedPropertyNames() : undefined;
    const returnKeys = isSameNode ? this._keepKeysAtCheckbox() : undefined;
    this.clear();
    this.node = styles.node;
    const own = ownEntries(styles);
    const inherited = inheritedEntries(styles);
    const usedProperties = markUsedProperties([...own, ...inherited]);

    // Keeps the first rule from under the pane's buttons, as "element.style" does otherwise.
    if (styles.node.pseudoType())
      this.element.append(createElementWithClass('div', 'styles-sidebar-placeholder'));
    this._sections = own.map(entry => this._appendSection(entry));
    this._pseudoGroups = styles.pseudoElements.map(({ pseudoId, rules }) => {
      const name = PseudoIdNames[pseudoId];
      this._appendSeparator(name ? UIString('Pseudo ::%s element', name) : UIString('Pseudo element'));
      const entries = ruleEntries(rules);
      markUsedProperties(entries);
      return entries.map(entry => this._appendSection(entry));
    });
    inherited.forEach((entry, index) => {
      if (entry.parentNode && entry.parentNode !== inherited[index - 1]?.parentNode) {
        this._appendSeparator(`${UIString('Inherited from')} `, linkifyNodeReference(entry.parentNode));
      }
      this._sections.push(this._appendSection(entry));
    });

    this._computedSection = new ComputedStylePropertiesSection(styles.node, expandedNames);
    this._computedSection.style = computedStyle;
    this._computedSection.update(usedProperties, this._sections);
    this._computedContainer.append(this._computedSection.element);
    returnKeys?.();
  }

  /** The returned function leads the keys to the same declaration in the sections that are there by then. */
  private _keepKeysAtCheckbox(): (() => void) | undefined {
    const section = this._all.find(({ rowWithKeys }) => rowWithKeys);
    const row = section?.rowWithKeys;
    if (!section || !row) return undefined;
    const { selectorText } = section.styleRule;
    const namesakes = () => this._all.filter(({ styleRule }) => styleRule.selectorText === selectorText);
    const place = namesakes().indexOf(section);
    const index = section.rows.indexOf(row);
    const { name } = row;
    return () => {
      const successor = namesakes()[place]?.rows[index];
      if (successor?.name === name) successor.returnKeysToCheckbox();
    };
  }

  private get _all(): StylePropertiesSection[] {
    return [this._sections, ...this._pseudoGroups].flat();
  }

  /** Shown from the next `refresh` on. */
  setComputedStyle(computedStyle: CSSStyleDeclaration | null): void {
    if (this._computedSection) this._computedSection.style = computedStyle;
  }

  /** A rule that also matches an ancestor is shown twice, and an edit of one section concerns the other too. */
  refreshAfterEdits(editedSections: ReadonlySet<StylePropertiesSection>): void {
    const idOf = (style: CSSStyleDeclaration) => JSON.stringify(style.id);
    const editedStyles = new Map([...editedSections].map(({ styleRule: { style } }) => [idOf(style), style]));
    const edited = new Set<StylePropertiesSection>();
    for (const section of this._all) {
      section.updateLinks();
      const style = editedStyles.get(idOf(section.styleRule.style));
      // Where the sheet has changed as a whole, another rule may have had the id.
      if (!style || (section.isOutdated && !editedSections.has(section))) continue;
      section.replaceStyle(style);
      edited.add(section);
    }
    this.refresh(section => edited.has(section));
  }

  /** By a field that is open, or by a change that waits for its reply. */
  isInlineStyleBeingEdited(node: DOMNode): boolean {
    return this._sections.some(section => section.isInlineStyleOf(node) && section.isBeingEdited);
  }

  /** The sheet has changed as a whole; the styles are not read anew yet. */
  markOutdated(styleSheetId: string): void {
    for (const section of this._all) {
      if (section.rule?.id?.styleSheetId === styleSheetId) section.isOutdated = true;
    }
  }

  /** Moves the places of the rules behind an edit; their links follow with the next `refreshAfterEdits`. */
  followEdit(styleSheetId: string, before: TextRange, after: TextRange): void {
    // The place of the block is that of its start. Another one tells that the page has changed the sheet, too.
    if (before.compareTo(after)) return;
    const sections = this._all.filter(
      ({ rule, isOutdated }) => rule?.id?.styleSheetId === styleSheetId && !isOutdated,
    );
    // Sections that show one rule share its style.
    for (const place of new Set(sections.flatMap(({ rule }) => rule?.placesInSheet() ?? [])))
      place.range = place.range?.followEdit(before, after);
  }

  /** Runs the cascade again. The sections that are picked make their rows anew, the others only mark theirs. */
  refresh(repopulates: (section: StylePropertiesSection) => boolean): void {
    const [usedProperties] = [this._sections, ...this._pseudoGroups].map(group => {
      const sections = group.filter(section => !section.isBlank);
      const used = markUsedProperties(
        sections.flatMap(section => (section.noAffect ? [] : section.styleRule)),
      );
      for (const section of sections) section.update(repopulates(section));
      return used;
    });
    this._computedSection?.update(usedProperties, this._sections);
  }

  /** A new rule is the strongest of all, after the element's inline style. */
  addBlankSection(section: StylePropertiesSection): void {
    const [first] = this._sections;
    const isAfterFirst = first && !first.isInherited;
    if (isAfterFirst) first.element.after(section.element);
    else this.element.prepend(section.element);
    this._sections.splice(isAfterFirst ? 1 : 0, 0, section);
  }

  removeSection(section: StylePropertiesSection): void {
    remove(this._sections, section);
    section.element.remove();
  }

  private _unfoldedNames(): Map<string, ReadonlySet<string>[]> {
    const names = new Map<string, ReadonlySet<string>[]>();
    for (const section of this._all) {
      const { selectorText } = section.styleRule;
      names.set(selectorText, [...(names.get(selectorText) ?? []), section.unfoldedNames()]);
    }
    return names;
  }

  private _appendSection(entry: StyleRuleEntry): StylePropertiesSection {
    const unfoldedNames = this._unfolded.get(entry.selectorText)?.shift();
    const section = new StylePropertiesSection(this._pane, entry, unfoldedNames);
    section.expand();
    this.element.append(section.element);
    return section;
  }

  private _appendSeparator(...content: (string | Node)[]): void {
    const separator = createElementWithClass('div', 'sidebar-separator');
    separator.append(...content);
    this.element.append(separator);
  }
}
