/*
 * Answers the CSS commands of a debugging window: reads of sheets, matched rules and computed
 * styles, and edits of their text. Handlers turn ids into sheets, rules or nodes, and the payload
 * functions shape what goes back. Reads go through `#matches`, which holds the current sheets
 * against one element. Edits end in `Sheets.setText`, or in the `style` attribute for an inline
 * style. `Sheets` reports added, changed and removed sheets through callbacks, which become events
 * once `CSS.enable` has been asked.
 */
import { textContent } from 'domutils';
import type { EventName } from '../../messages.ts';
import { ancestryOf, type ElementNode, isElement, isText, type PageNode } from '../document/markup.ts';
import { type Commands, type Domain, type LoadStage, refuse } from '../domain.ts';
import type { Snapshot, Undoable } from '../history-domain.ts';
import type { ShopPage } from '../shop-page.ts';
import { type Match, matchRules } from './cascade.ts';
import { type ComputedStyle, computeStyle } from './computed-style.ts';
import { checkBlock, parseDeclarations, withText, withToggled } from './declarations.ts';
import { phoneScreen } from './media.ts';
import { headerPayload, inlineStylePayload, matchPayload, rulePayload, type StyleId } from './payloads.ts';
import { supportedProperties } from './properties.ts';
import { selectAll } from './selectors.ts';
import { checkSelector } from './sheet.ts';
import { Sheets } from './sheets.ts';

/** As the protocol numbers them. */
const pseudoIds = Object.entries({ 'first-line': 1, 'first-letter': 2, before: 3, after: 4, selection: 5 });

/** The document's style sheets, which rules hold for an element, and edits of both. */
export class StylesDomain implements Domain, Undoable {
  /** What `@media` rules are held against. */
  device = phoneScreen;
  /**
   * Set in the constructor, after `commands` is initialised, so the handlers may read it only when
   * they are called.
   */
  readonly #sheets: Sheets;
  /** By node id: a forced state ends when the window's knowledge of the node does. */
  readonly #forcedStates = new Map<number, string[]>();
  #isEnabled = false;

  readonly commands: Commands = {
    'CSS.enable': () => {
      // A second enable announces nothing, so the window doesn't hear of the same sheets twice.
      if (this.#isEnabled) return;
      // Must be set before the loop, since `#tell` drops what comes while it is false.
      this.#isEnabled = true;
      for (const sheet of this.#sheets.all)
        this.#tell('CSS.styleSheetAdded', { header: headerPayload(sheet) });
    },
    'CSS.getSupportedCSSProperties': () => ({ cssProperties: supportedProperties }),

    'CSS.getAllStyleSheets': () => ({ headers: this.#sheets.all.map(headerPayload) }),
    'CSS.getStyleSheet': ({ styleSheetId }) => {
      // Rules with an empty selector list are left out of the answer.
      const rules = this.#sheets.withId(styleSheetId).rules.filter(({ selectors }) => selectors.length);
      return { styleSheet: { styleSheetId, rules: rules.map(rulePayload) } };
    },
    'CSS.getStyleSheetText': ({ styleSheetId }) => ({ text: this.#sheets.withId(styleSheetId).text }),

    'CSS.getMatchedStylesForNode': ({ nodeId, includePseudo, includeInherited }) => {
      const element = this.page.document.element(nodeId);
      return {
        matchedCSSRules: this.#matches(element).map(matchPayload),
        pseudoElements: includePseudo ? this.#pseudoElements(element) : undefined,
        inherited: includeInherited ? this.#inherited(element) : undefined,
      };
    },
    'CSS.getInlineStylesForNode': ({ nodeId }) => ({
      inlineStyle: this.#inlineStyle(this.page.document.element(nodeId)),
    }),
    'CSS.getComputedStyleForNode': ({ nodeId }) => {
      // Takes the node straight from the mirror and not through `document.element`, because a text
      // node can be asked about too.
      const style = this.#computedStyle(this.page.document.mirror.node(nodeId));
      return { computedStyle: Array.from(style, ([name, value]) => ({ name, value })) };
    },
    'CSS.forcePseudoState': ({ nodeId, forcedPseudoClasses }) => {
      // The result is unused. The call stands ahead of the `set`, so that no state is kept for an
      // id on which it throws.
      this.page.document.element(nodeId);
      // Replaces the node's former list instead of adding to it, so an empty list ends the
      // forcing. The copy keeps the map independent of the command's parameters.
      this.#forcedStates.set(nodeId, [...(forcedPseudoClasses as string[])]);
    },
    'CSS.getPlatformFontsForNode': ({ nodeId }) => this.#fonts(this.page.document.mirror.node(nodeId)),
    'CSS.getNamedFlowCollection': ({ documentNodeId }) => ({ namedFlows: [this.#storyFlow(documentNodeId)] }),

    'CSS.setStyleSheetText': ({ styleSheetId, text }) =>
      this.#sheets.setText(this.#sheets.withId(styleSheetId), text),
    'CSS.setStyleText': ({ styleId, text }) => this.#editStyle(styleId as StyleId, () => checkBlock(text)),
    'CSS.setPropertyText': ({ styleId, propertyIndex, text, overwrite }) =>
      this.#editStyle(styleId as StyleId, block => withText(block, propertyIndex, text, overwrite)),
    'CSS.toggleProperty': ({ styleId, propertyIndex, disable }) =>
      this.#editStyle(styleId as StyleId, block => withToggled(block, propertyIndex, disable)),
    'CSS.setRuleSelector': ({ ruleId, selector }) => {
      // The ordinal is kept because the rule is looked up afresh after the edit: the spans taken
      // here belong to the old text.
      const { sheet, ordinal, selectorSpan } = this.#rule(ruleId as StyleId);
      this.#sheets.setText(sheet, sheet.textWith(selectorSpan, checkSelector(selector)));
      return { rule: rulePayload(sheet.rule(ordinal)) };
    },
    'CSS.addRule': ({ selector }) => this.#addRule(checkSelector(selector)),
  };

  constructor(private readonly page: ShopPage) {
    // Looks the element up at each call, so a newly forced state counts from the next matching on,
    // without a rebuild of the sheets.
    const isInState = (element: ElementNode, state: string) =>
      this.#forcedStates.get(page.document.mirror.idOf(element))?.includes(state) ?? false;
    this.#sheets = new Sheets(page, isInState, {
      added: sheet => this.#tell('CSS.styleSheetAdded', { header: headerPayload(sheet) }),
      changed: ({ id }) => this.#tell('CSS.styleSheetChanged', { styleSheetId: id }),
      removed: ({ id }) => this.#tell('CSS.styleSheetRemoved', { styleSheetId: id }),
    });
    // Events are still off at this point, so sheets found now are first announced by `CSS.enable`.
    this.#sheets.update();
  }

  /** An edit of the document may have brought, changed or taken a sheet. */
  documentChanged(): void {
    this.#sheets.update();
  }

  snapshot(): Snapshot {
    return this.#sheets.snapshot();
  }

  reloading(stage: LoadStage): void {
    // The old page's sheets go at 'leaving' and the new page's are read at 'entered'. The other
    // stages change nothing here.
    if (stage === 'leaving') this.#sheets.forget();
    if (stage === 'entered') this.#sheets.update();
  }

  #tell(event: EventName, params: object): void {
    if (this.#isEnabled) this.page.send(event, params);
  }

  /**
   * Without `pseudoElement` the match is for the element itself.
   */
  #matches(element: ElementNode, pseudoElement?: string): Match[] {
    return matchRules(this.#sheets.withBrowsers, this.device, element, pseudoElement);
  }

  #pseudoElements(element: ElementNode): object[] {
    // Pseudo-elements that no rule matches are dropped, so the list may be empty.
    return pseudoIds
      .map(([name, pseudoId]) => ({ pseudoId, matches: this.#matches(element, name).map(matchPayload) }))
      .filter(({ matches }) => matches.length);
  }

  #inherited(element: ElementNode): object[] {
    // The ancestry starts with the element itself, which `slice(1)` takes off. What remains runs
    // from the parent outwards.
    const ancestors = ancestryOf(element).slice(1).filter(isElement);
    return ancestors.map(ancestor => ({
      inlineStyle: ancestor.attribs.style ? this.#inlineStyle(ancestor) : undefined,
      matchedCSSRules: this.#matches(ancestor).map(matchPayload),
    }));
  }

  #inlineStyle(element: ElementNode): object {
    return inlineStylePayload(this.page.document.mirror.idOf(element), element.attribs.style ?? '');
  }

  /** A text has the style of its element. */
  #computedStyle(node: PageNode): ComputedStyle {
    let style: ComputedStyle = new Map();
    // Goes from the outermost element inwards, handing each result to the next `computeStyle` as
    // the style to inherit from. For a text in a `p` in `body`, `body` is computed before `p`, and
    // `p` gives the answer.
    for (const element of ancestryOf(node).filter(isElement).reverse()) {
      // Inline declarations are put after those of the rules. This order is part of what
      // `computeStyle` is given, so keep it.
      const ofRules = this.#matches(element).flatMap(({ rule }) => rule.declarations);
      style = computeStyle([...ofRules, ...parseDeclarations(element.attribs.style ?? '')], style);
    }
    // Still the empty map if neither the node nor its ancestors are elements, as with the document
    // node.
    return style;
  }

  /** One font draws all the text. */
  #fonts(node: PageNode): object {
    // Counts what is not white space: 'Red tea' gives 6. Other kinds of node count 0 and get an
    // empty font list.
    const glyphCount = isElement(node) || isText(node) ? textContent(node).replace(/\s/g, '').length : 0;
    return {
      cssFamilyName: this.#computedStyle(node).get('font-family') ?? '',
      fonts: glyphCount ? [{ familyName: 'Shop Dots', glyphCount }] : [],
    };
  }

  /** The shop's story runs through its two columns, and fits into the first. */
  #storyFlow(documentNodeId: number): object {
    const { mirror } = this.page.document;
    const idsOf = (selector: string) =>
      selectAll(selector, mirror.node(documentNodeId)).map(node => mirror.push(node));
    // Index 0 is 'fit' and later ones are 'empty', which for two columns gives 'fit', 'empty'.
    const regions = idsOf('#story > .column').map((nodeId, index) => ({
      nodeId,
      regionOverset: index ? 'empty' : 'fit',
    }));
    return { documentNodeId, name: 'story', overset: false, content: idsOf('#story > article'), regions };
  }

  #rule({ styleSheetId, ordinal = -1 }: StyleId) {
    return this.#sheets.withId(styleSheetId).rule(ordinal);
  }

  /**
   * Serves both kinds of style id: one with a `nodeId` means that element's `style` attribute, any
   * other means the block of a rule. `edit` gets the old block and returns the new one. It runs
   * before anything is written, so an edit that throws leaves the old text in place.
   */
  #editStyle(id: StyleId, edit: (block: string) => string): object {
    if (id.nodeId) {
      const { document } = this.page;
      const element = document.element(id.nodeId);
      document.tree.setAttribute(element, 'style', edit(element.attribs.style ?? ''));
      return { style: this.#inlineStyle(element) };
    }
    const { sheet, ordinal, blockSpan } = this.#rule(id);
    // The same span is read and replaced, so `edit` sees exactly the text that it supplants.
    this.#sheets.setText(sheet, sheet.textWith(blockSpan, edit(sheet.slice(blockSpan))));
    return { style: rulePayload(sheet.rule(ordinal)).style };
  }

  #addRule(selector: string): object {
    // `rules` is taken before the edit, to be compared with the sheet's rules after it.
    const sheet = this.#sheets.own;
    const { text, rules } = sheet;
    // An empty sheet gets no leading blank lines. A sheet of 'a {}' becomes 'a {}', a blank line,
    // and then the new rule with its empty block.
    this.#sheets.setText(sheet, `${text && `${text.trimEnd()}\n\n`}${selector} {\n}\n`);
    // A longer list shows that the appended text was read as a rule of its own, and being at the
    // end it is the last. If the old text ends in an open comment, say, the addition is swallowed
    // and the count stays.
    if (sheet.rules.length > rules.length) return { rule: rulePayload(sheet.rules.at(-1)!) };
    // Puts the former text back before refusing, so a failed command leaves no half-added rule
    // behind.
    this.#sheets.setText(sheet, text);
    return refuse('The sheet for new rules ends in the middle of something');
  }
}
