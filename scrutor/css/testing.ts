import { Velsor } from '../foundation/velsor.ts';
import type { TestBackend } from '../network/testing.ts';
import { startWorkspace } from '../workspace/testing.ts';
import { CSSMetadata, type MetadataEntry } from './css-metadata.ts';
import { CSSStyleSheetMapping } from './mappings/css-style-sheet-mapping.ts';
import type { CSSStyleSheetHeader } from './records/css-style-sheet-header.ts';
import type {
  HeaderPayload,
  PropertyPayload,
  RuleMatchPayload,
  RulePayload,
  StylePayload,
} from './records/payloads.ts';

export const sheetURL = 'http://shop.test/main.css';

/** A fresh backend with the models of document, workspace and styles; it supports the given properties. */
export function startCSSModel(supportedProperties: MetadataEntry[] = []): TestBackend {
  const backend = startWorkspace();
  CSSMetadata.cssPropertiesMetainfo = new CSSMetadata(supportedProperties);
  return backend;
}

/** Ties sheets to files, as start-up does. */
export function startStyleSheetMapping(): void {
  new CSSStyleSheetMapping(Velsor.cssModel, Velsor.workspace, Velsor.networkWorkspaceProvider);
}

/** The sheet changes as it does under an edit in the Styles pane. */
export function editStyleSheet(backend: TestBackend, styleSheetId: string, majorChange: boolean): void {
  const reply = Velsor.cssModel._beginEdit(majorChange, () => {});
  backend.report('CSS.styleSheetChanged', { styleSheetId });
  reply(null);
}

/** Reports a sheet: by default "main" at `sheetURL`, in which `rulePayload` puts its rules. */
export function addStyleSheet(
  backend: TestBackend,
  fields: Partial<HeaderPayload> = {},
): CSSStyleSheetHeader {
  const header = { styleSheetId: 'main', frameId: 'main', sourceURL: sheetURL, origin: 'regular', ...fields };
  backend.report('CSS.styleSheetAdded', { header });
  return Velsor.cssModel.styleSheetHeaderForId(header.styleSheetId)!;
}

/**
 * An editable style from its text, which stands in one line from the given place on. A declaration in a comment
 * is disabled, and one that a later one of its name overrides is inactive.
 */
export function stylePayload(cssText: string, styleSheetId = 'main', line = 0, column = 0): StylePayload {
  const declarations = cssText.matchAll(/(\/\* )?([\w-]+): *([^;]*?)(?: *!(important))?;(?: \*\/)?/g);
  const cssProperties: PropertyPayload[] = [...declarations].map(({ 0: text, index, ...groups }) => ({
    name: groups[2],
    value: groups[3],
    priority: groups[4],
    status: groups[1] ? 'disabled' : 'active',
    text,
    range: rangeIn(line, column + index, text),
  }));
  for (const property of cssProperties) {
    const last = cssProperties.findLast(({ name, status }) => name === property.name && status === 'active');
    if (property.status === 'active' && property !== last) property.status = 'inactive';
  }
  return { styleId: { styleSheetId }, cssProperties, cssText, range: rangeIn(line, column, cssText) };
}

/** A rule from its text, "a, b { color: red; }", in one line of the sheet "main". One of the browser has no ids. */
export function rulePayload(text: string, fields: Partial<RulePayload> = {}, line = 0): RulePayload {
  const brace = text.indexOf('{');
  const selectors = [...text.slice(0, brace).matchAll(/[^,\s](?:[^,]*[^,\s])?/g)].map(
    ({ 0: value, index }) => ({
      value,
      range: rangeIn(line, index, value),
    }),
  );
  const styleSheetId = fields.ruleId?.styleSheetId ?? 'main';
  const style = stylePayload(text.slice(brace + 1, text.lastIndexOf('}')), styleSheetId, line, brace + 1);
  const rule: RulePayload = { selectorList: { selectors }, origin: 'regular', style, ...fields };
  if (rule.origin === 'user-agent') return { ...rule, style: { ...style, styleId: undefined } };
  return { ruleId: { styleSheetId }, sourceURL: sheetURL, ...rule };
}

/** For `matchedCSSRules`: the first selector of each rule matches. */
export function matchPayloads(...rules: (string | RulePayload)[]): RuleMatchPayload[] {
  return rules.map((rule, line) => ({
    rule: typeof rule === 'string' ? rulePayload(rule, {}, line) : rule,
    matchingSelectors: [0],
  }));
}

/** For `computedStyle`. */
export function computedPayload(values: Record<string, string>): PropertyPayload[] {
  return Object.entries(values).map(([name, value]) => ({ name, value }));
}

function rangeIn(line: number, column: number, text: string) {
  return { startLine: line, startColumn: column, endLine: line, endColumn: column + text.length };
}
