import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import type { MatchedStyles } from '../../css/records/matched-styles.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import { remove } from '../../foundation/lists.ts';
import { createElementWithClass } from '../../foundation/page/elements.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { linkifyNodeReference } from '../../nodes/node-labels.ts';
import { PseudoIdNames } from '../cascade/pseudo-id-names.ts';
import { entriesOf, type NodeStyles, type StyleRuleEntry } from '../cascade/style-rule-entry.ts';
import { markUsedProperties } from '../cascade/used-properties.ts';
import { ComputedStylePropertiesSection } from '../sections/computed-style-properties-section.ts';
import type { SectionPane } from '../sections/section-pane.ts';
import { StylePropertiesSection } from '../sections/style-properties-section.ts';

/** What the Styles pane and the computed pane show of one element. */
export class SectionList {
  readonly element = createElementWithClass('div', 'styles-sections');
  /** As the sections were last made from them. */
  private _styles: NodeStyles | undefined;
  /** As they stand in the pane. */
  private _sections: StylePropertiesSection[] = [];
  private _computedSection: ComputedStylePropertiesSection | undefined;
  /** While the same element's sections are made anew: what the user has unfolded in the old ones, by selector. */
  private _unfolded = new Map<string, ReadonlySet<string>[]>();

  constructor(
    private readonly _pane: SectionPane,
    private readonly _computedContainer: HTMLElement,
  ) {}

  /** The element whose styles these are; the selection may be ahead of it. */
  get node(): DOMNode | undefined {
    return this._styles?.node;
  }

  clear(): void {
    this._pane.marks.clear();
    this._pane.linkifier.reset();
    this._computedSection?.dispose();
    this.element.replaceChildren();
    this._computedContainer.replaceChildren();
    this._styles = undefined;
    this._sections = [];
    this._computedSection = undefined;
  }

  rebuild(styles: NodeStyles, computedStyle: CSSStyleDeclaration | null): void {
    const isSameNode = this.node === styles.node;
    this._unfolded = isSameNode ? this._unfoldedNames() : new Map();
    const expandedNames = isSameNode ? this._computedSection?.expandedPropertyNames() : undefined;
    const returnKeys = isSameNode ? this._keepKeysAtCheckbox() : undefined;
    this.clear();
    this._styles = styles;
    const entries = entriesOf(styles);
    const usedProperties = runCascade(entries);
    this._sections = entries.map(entry => this._createSection(entry));
    this._arrange();
    this._computedSection = new ComputedStylePropertiesSection(styles.node, expandedNames);
    this._computedSection.style = computedStyle;
    this._computedSection.update(usedProperties, this._sectionsOfElement);
    this._computedContainer.append(this._computedSection.element);
    returnKeys?.();
  }

  /**
   * Gives the sections the order that the element's rules have now. Those that are being edited stay, and so do those
   * whose rule applies no more, for the user to mend; those of all other rules are made anew.
   */
  reorder(matched: MatchedStyles): void {
    if (!this._styles) return;
    this._unfolded = this._unfoldedNames();
    const returnKeys = this._keepKeysAtCheckbox();
    const former = this._sections;
    const entries = entriesOf({ ...this._styles, ...matched });
    const listed = new Map<StyleRuleEntry, StylePropertiesSection>();
    const unlisted: StylePropertiesSection[] = [];
    for (const section of former) {
      const { isBeingEdited, styleRule } = section;
      if (section.rule && !isBeingEdited && !section.noAffect) continue;
      const entry = section.findEntry(entries.filter(other => isInSameGroup(other, styleRule)));
      const isElsewhere = !entry && section.rule && section.findEntry(entries);
      if (entry) {
        section.takeMatches(entry);
        listed.set(entry, section);
      } else if (isBeingEdited || !isElsewhere) {
        unlisted.push(section);
      }
      // Its rule is for another element now, such as "::before". It goes there when the edit has ended.
      if (isBeingEdited && isElsewhere) {
        section.markNoAffect(true);
        this._pane.requestRebuild();
      }
    }
    this._sections = entries.map(entry => listed.get(entry) ?? this._createSection(entry));
    for (const section of unlisted)
      this._sections.splice(this._placeFor(section, former.indexOf(section)), 0, section);
    this._arrange();
    this.refresh(() => false);
    returnKeys?.();
  }

  /** As close to the former place as leaves each group in one piece. */
  private _placeFor({ styleRule }: StylePropertiesSection, formerPlace: number): number {
    const entries = this._sections.map(section => section.styleRule);
    const first = entries.findIndex(entry => isInSameGroup(entry, styleRule));
    const last = entries.findLastIndex(entry => isInSameGroup(entry, styleRule));
    if (first >= 0) return constrain(formerPlace, first, last + 1);
    const isBetweenGroups = (_entry: unknown, place: number) =>
      place >= formerPlace && !(place && isInSameGroup(entries[place - 1], entries[place]));
    const place = entries.findIndex(isBetweenGroups);
    return place < 0 ? entries.length : place;
  }

  /** Puts the sections into the pane, with their separators. */
  private _arrange(): void {
    const content: HTMLElement[] = [];
    // Keeps the first rule from under the pane's buttons, as "element.style" does otherwise.
    if (this.node?.pseudoType()) content.push(createElementWithClass('div', 'styles-sidebar-placeholder'));
    this._sections.forEach(({ styleRule, element }, index) => {
      const previous = this._sections[index - 1]?.styleRule;
      if (!previous || !isInSameGroup(previous, styleRule)) content.push(...createSeparator(styleRule));
      content.push(element);
    });
    arrangeAroundFocus(this.element, content);
  }

  /** The returned function leads the keys to the same declaration in the sections that are there by then. */
  private _keepKeysAtCheckbox(): (() => void) | undefined {
    const section = this._sections.find(({ rowWithKeys }) => rowWithKeys);
    const row = section?.rowWithKeys;
    if (!section || !row) return undefined;
    const { selectorText } = section.styleRule;
    const namesakes = () => this._sections.filter(({ styleRule }) => styleRule.selectorText === selectorText);
    const place = namesakes().indexOf(section);
    const index = section.rows.indexOf(row);
    const { name } = row;
    return () => {
      const successor = namesakes()[place]?.rows[index];
      if (successor?.name === name) successor.returnKeysToCheckbox();
    };
  }

  /** Without those of its pseudo elements. */
  private get _sectionsOfElement(): StylePropertiesSection[] {
    return this._sections.filter(({ styleRule }) => styleRule.pseudoId === undefined);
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
    for (const section of this._sections) {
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
    for (const section of this._sections) {
      if (section.rule?.id?.styleSheetId === styleSheetId) section.isOutdated = true;
    }
  }

  /** Moves the places of the rules behind an edit; their links follow with the next `refreshAfterEdits`. */
  followEdit(styleSheetId: string, before: TextRange, after: TextRange): void {
    // The place of the block is that of its start. Another one tells that the page has changed the sheet, too.
    if (before.compareTo(after)) return;
    const sections = this._sections.filter(
      ({ rule, isOutdated }) => rule?.id?.styleSheetId === styleSheetId && !isOutdated,
    );
    // Sections that show one rule share its style.
    for (const place of new Set(sections.flatMap(({ rule }) => rule?.placesInSheet() ?? [])))
      place.range = place.range?.followEdit(before, after);
  }

  /** Runs the cascade again. The sections that are picked make their rows anew, the others only mark theirs. */
  refresh(repopulates: (section: StylePropertiesSection) => boolean): void {
    const sections = this._sections.filter(section => !section.isBlank);
    const usedProperties = runCascade(
      sections.flatMap(section => (section.noAffect ? [] : section.styleRule)),
    );
    for (const section of sections) section.update(repopulates(section));
    this._computedSection?.update(usedProperties, this._sectionsOfElement);
  }

  /** A new rule is the strongest of all, after the element's inline style. */
  addBlankSection(section: StylePropertiesSection): void {
    const [first] = this._sectionsOfElement;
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
    for (const section of this._sections) {
      const { selectorText } = section.styleRule;
      names.set(selectorText, [...(names.get(selectorText) ?? []), section.unfoldedNames()]);
    }
    return names;
  }

  private _createSection(entry: StyleRuleEntry): StylePropertiesSection {
    const unfoldedNames = this._unfolded.get(entry.selectorText)?.shift();
    const section = new StylePropertiesSection(this._pane, entry, unfoldedNames);
    section.expand();
    return section;
  }
}

/** Each pseudo element has a cascade of its own. Returns the names that are used for the element itself. */
function runCascade(entries: readonly StyleRuleEntry[]): Set<string> {
  const pseudoIds = new Set(entries.map(({ pseudoId }) => pseudoId));
  const usedProperties = new Map(
    Array.from(pseudoIds, id => [id, markUsedProperties(entries.filter(({ pseudoId }) => pseudoId === id))]),
  );
  return usedProperties.get(undefined) ?? new Set();
}

/** Of the element itself, of one of its pseudo elements, or of one ancestor. */
function isInSameGroup(a: StyleRuleEntry, b: StyleRuleEntry): boolean {
  return a.pseudoId === b.pseudoId && a.parentNode === b.parentNode;
}

/** None for the element's own blocks. */
function createSeparator({ pseudoId, parentNode }: StyleRuleEntry): HTMLElement[] {
  const separator = createElementWithClass('div', 'sidebar-separator');
  if (parentNode) {
    separator.append(`${UIString('Inherited from')} `, linkifyNodeReference(parentNode));
  } else if (pseudoId !== undefined) {
    const name = PseudoIdNames[pseudoId];
    separator.append(name ? UIString('Pseudo ::%s element', name) : UIString('Pseudo element'));
  } else {
    return [];
  }
  return [separator];
}

/**
 * The child with the focus does not leave the document: it would lose it, and what is being typed with it. Where the list
 * can be scrolled, it also stays under the user's eyes.
 */
function arrangeAroundFocus(parent: HTMLElement, children: HTMLElement[]): void {
  const index = children.findIndex(child => child.contains(document.activeElement));
  const fixed = children[index];
  if (!fixed) {
    parent.replaceChildren(...children);
    return;
  }
  const { top } = fixed.getBoundingClientRect();
  for (const child of [...parent.children]) if (child !== fixed) child.remove();
  fixed.before(...children.slice(0, index));
  fixed.after(...children.slice(index + 1));
  parent.closest('.scroll-target')?.scrollBy(0, fixed.getBoundingClientRect().top - top);
}
