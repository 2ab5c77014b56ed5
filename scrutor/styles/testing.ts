import '../ui/icons.css';
import type { MetadataEntry } from '../css/css-metadata.ts';
import type { RuleMatchPayload, RulePayload, StylePayload } from '../css/records/payloads.ts';
import {
  addStyleSheet,
  computedPayload,
  rulePayload,
  sheetURL,
  startCSSModel,
  startStyleSheetMapping,
  stylePayload,
} from '../css/testing.ts';
import { TestPage } from '../dom/testing.ts';
import { settings } from '../foundation/settings/settings.ts';
import type { TestBackend } from '../network/testing.ts';
import { View } from '../ui/view/view.ts';
import { loadPage } from '../workspace/testing.ts';
import { ComputedStyleSidebarPane } from './computed-style-sidebar-pane.ts';
import { StylesSidebarPane } from './styles-sidebar-pane.ts';

interface Block {
  selector: string;
  declarations: string[];
  /** By a command since the last `select`. Until the next it matches only what it says. */
  isSelectorSet?: boolean;
}

/** What any of the commands may carry. */
interface Params {
  nodeId: number;
  styleId: { ordinal: number };
  ruleId: { ordinal: number };
  propertyIndex: number;
  text: string;
  overwrite: boolean;
  disable: boolean;
  selector: string;
}

const supportedProperties: MetadataEntry[] = [
  ...'background color content display font-weight height left margin-left margin-top top width'.split(' '),
  { name: 'margin', longhands: ['margin-top', 'margin-left'] },
];

/**
 * The two panes over a page whose paragraph is selected. The given rules match whatever is selected, the first one
 * the strongest but for new ones, and edits apply to them. The backend answers only in `answerAll`, and refuses what holds a "?"; a value
 * with a "~" does not parse.
 */
export class PaneFixture {
  readonly backend: TestBackend = startCSSModel(supportedProperties);
  readonly page = new TestPage(this.backend, '<div><p>Text</p><b></b><!-- note --></div><hr>');
  readonly computedPane = new ComputedStyleSidebarPane();
  readonly forcedStates: [nodeId: number, state: string, enable: boolean][] = [];
  readonly pane = new StylesSidebarPane(this.computedPane, (...call) => this.forcedStates.push(call));
  readonly root = new View();
  /** The methods of the commands that have been answered, and the texts that have been set. */
  readonly answered: string[] = [];
  readonly texts: string[] = [];
  /** By method: members that are added to the reply, or the text of a refusal. */
  readonly replies: Record<string, object | string> = {};
  /** The inline style first. */
  private readonly _blocks: Block[];
  /** From the strongest on. */
  private readonly _cascade: Block[];

  constructor(...rules: string[]) {
    this._blocks = ['{}', ...rules].map(text => {
      const [selector, body] = text.split('{');
      return { selector, declarations: declarationsOf(body) };
    });
    this._cascade = this._blocks.slice(1);
    startStyleSheetMapping();
    loadPage(this.backend, TestPage.url, [sheetURL]);
    addStyleSheet(this.backend);
    this.page.load();
    this.backend.commands.length = 0;
    this.root.markAsRoot();
    this.root.element.className = 'scroll-target';
    this.root.element.style.cssText = 'width: 325px; height: 600px; overflow: auto';
    this.root.show(document.body);
    this.pane.show(this.root.element);
    this.root.element.append(this.pane.titleElement);
    this.select('p');
  }

  dispose(): void {
    this.pane.update(undefined);
    // A change without an answer would ask for styles anew in a later test.
    this.answerAll();
    this.root.detach();
    settings.colorFormat.set('original');
    settings.showUserAgentStyles.set(true);
    settings.showInheritedComputedStyleProperties.set(false);
    window.getSelection()?.removeAllRanges();
  }

  select(selector: string): void {
    for (const block of this._blocks) block.isSelectorSet = false;
    this.pane.update(this.page.node(selector), true);
    this.answerAll();
  }

  /** The declarations of a rule as the page has them now; 0 is the inline style. */
  declarations(ordinal = 1): string {
    return this._blocks[ordinal].declarations.join(' ');
  }

  /** The page itself adds, removes or replaces declarations. */
  changeInlineStyle(text: string): void {
    this._blocks[0].declarations = declarationsOf(text);
  }

  /** The page puts a rule before all others, so that the places of those change. */
  insertRule(text: string): void {
    const [selector, body] = text.split('{');
    const block = { selector, declarations: declarationsOf(body) };
    this._blocks.splice(1, 0, block);
    this._cascade.unshift(block);
    this.backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
  }

  /** From the next answer on all other rules are stronger. */
  weaken(ordinal: number): void {
    const block = this._blocks[ordinal];
    this._cascade.splice(this._cascade.indexOf(block), 1);
    this._cascade.push(block);
  }

  /** Also the commands that the answers cause. */
  answerAll(): void {
    while (this.backend.commands.length) this.answerNext();
  }

  answerNext(): void {
    const [{ method, params = {} }] = this.backend.commands;
    const override = this.replies[method];
    const reply = typeof override === 'string' ? override : this._reply(method, params as object as Params);
    this.answered.push(method);
    if (typeof reply === 'string') this.backend.answer(method, reply);
    else this.backend.answer(method, Object.assign(reply, override));
  }

  /** Of both panes. */
  all(selector: string): HTMLElement[] {
    return [...this.root.element.querySelectorAll<HTMLElement>(selector)];
  }

  textsOf(selector: string): string[] {
    return this.all(selector).map(element => element.textContent);
  }

  /** The first row of that name, or a part of it. */
  row(name: string, selector?: string): HTMLElement {
    const row = this.all('.gravik-css-property')
      .find(span => span.textContent === name)
      ?.closest('li');
    const element = selector ? row?.querySelector<HTMLElement>(selector) : row;
    if (!element) throw new Error(`No ${selector ?? 'row'} of ${name}`);
    return element;
  }

  /** The open field with the focus, as "[color]: red;", "color: [red];" or "[p]". */
  get field(): string | undefined {
    const [field] = this.all('.editing:focus');
    const row = field?.closest('li');
    if (!row) return field && `[${field.textContent}]`;
    const [name, value] = [...row.querySelectorAll('.gravik-css-property, .value')].map(span =>
      span === field ? `[${span.textContent}]` : span.textContent,
    );
    return `${name}: ${value};`;
  }

  private _reply(method: string, params: Params): object | string {
    const { styleId, ruleId, propertyIndex, text, selector } = params;
    if (text !== undefined) this.texts.push(text);
    if ((text ?? selector)?.includes('?')) return 'SyntaxError';
    const declarations = styleId && this._blocks[styleId.ordinal].declarations;
    switch (method) {
      case 'CSS.getInlineStylesForNode':
        return { inlineStyle: this._style(0) };
      case 'CSS.getMatchedStylesForNode':
        return { matchedCSSRules: this._matches(params.nodeId).reverse() };
      case 'CSS.getStyleSheet':
        return { styleSheet: { rules: this._rules() } };
      case 'CSS.getComputedStyleForNode':
        return { computedStyle: computedPayload({ top: 'auto', display: 'block', color: 'red', '-x': '0' }) };
      case 'CSS.setPropertyText':
        declarations.splice(propertyIndex, params.overwrite ? 1 : 0, ...declarationsOf(text));
        return this._changed({ style: this._style(styleId.ordinal) });
      case 'CSS.toggleProperty': {
        const declaration = declarations[propertyIndex];
        declarations[propertyIndex] = params.disable ? `/* ${declaration} */` : declaration.slice(3, -3);
        return this._changed({ style: this._style(styleId.ordinal) });
      }
      case 'CSS.setRuleSelector':
        Object.assign(this._blocks[ruleId.ordinal], { selector, isSelectorSet: true });
        return this._changed({ rule: this._rule(ruleId.ordinal) });
      case 'CSS.addRule':
        this._cascade.unshift({ selector, declarations: [], isSelectorSet: true });
        return this._changed({ rule: this._rule(this._blocks.push(this._cascade[0]) - 1) });
      case 'DOM.querySelectorAll':
        return { nodeIds: this._idsOf(selector) };
      default:
        return { text: '' };
    }
  }

  private _idsOf(selector: string): number[] {
    return [...this.page.source.querySelectorAll(selector)].map(node => this.page.id(node));
  }

  private _matches(nodeId: number): RuleMatchPayload[] {
    return this._cascade
      .filter(({ selector, isSelectorSet }) => !isSelectorSet || this._idsOf(selector).includes(nodeId))
      .map(block => ({ rule: this._rule(this._blocks.indexOf(block)), matchingSelectors: [0] }));
  }

  private _changed(reply: object): object {
    this.backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    return reply;
  }

  private _rules(): RulePayload[] {
    return this._blocks.slice(1).map((_block, index) => this._rule(index + 1));
  }

  private _rule(ordinal: number): RulePayload {
    const style = this._style(ordinal);
    return rulePayload(`${this._blocks[ordinal].selector}{}`, { ruleId: style.styleId, style }, ordinal);
  }

  private _style(ordinal: number): StylePayload {
    const styleId = { styleSheetId: 'main', ordinal };
    const payload = stylePayload(this.declarations(ordinal), 'main', ordinal);
    for (const property of payload.cssProperties) property.parsedOk = !property.value.includes('~');
    return { ...payload, styleId };
  }
}

function declarationsOf(text: string): string[] {
  return [...(text.match(/(?:\/\* )?[\w-]+:[^;]*;(?: \*\/)?/g) ?? [])];
}
