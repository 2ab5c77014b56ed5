/*
 * Checks the style records against a test backend: what they read from payloads, which commands an
 * edit sends, and how they take malformed replies. Payloads come mostly from the helpers in
 * `testing.ts`, which work out ranges from the text, so the columns expected here follow from the
 * strings. A request gets its reply only when the test calls `answer`, which lets a test look at
 * the state in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Velsor } from '../../foundation/velsor.ts';
import { mutationsOf, type TestBackend } from '../../network/testing.ts';
import { loadPage } from '../../workspace/testing.ts';
import {
  addStyleSheet,
  matchPayloads,
  rulePayload,
  sheetURL,
  startCSSModel,
  stylePayload,
} from '../testing.ts';
import { CSSLocation } from './css-location.ts';
import { CSSRule } from './css-rule.ts';
import { CSSStyleDeclaration } from './css-style-declaration.ts';
import { CSSStyleSheet } from './css-style-sheet.ts';

let backend: TestBackend;
// A new backend for each test keeps `sent` from counting the commands of an earlier one. The
// shorthand "margin" is what lets `longhandProperties` find margin-left below.
beforeEach(() => {
  backend = startCSSModel([{ name: 'margin', longhands: ['margin-top', 'margin-left'] }]);
});

const styleOf = (text: string) => CSSStyleDeclaration.parsePayload(stylePayload(text));
const undoMarks = () => backend.sent('DOM.markUndoableState').length;

test('a style answers with its live declarations, and knows where its text ends', () => {
  const payload = stylePayload('top: 1px; top: 2px !important; /* left: 0; */');
  // Pushed without text or range, as a declaration that the sheet does not spell out. Its text is
  // then put together from name, value and priority.
  payload.cssProperties.push({ name: 'margin-left', value: '0', priority: 'important' });
  const style = CSSStyleDeclaration.parsePayload(payload);
  expect([
    style.getPropertyValue('top'),
    style.getPropertyPriority('top'),
    style.getPropertyValue('left'),
  ]).toEqual(['2px', 'important', '']);
  expect(style.longhandProperties('margin').map(property => property.propertyText)).toEqual([
    'margin-left: 0 !important;',
  ]);
  // The text holds three declarations, the disabled one included, at 0 to 2. The pushed one has no
  // place in the text, so a blank one goes to 3 and not to 4.
  expect(style.newBlankProperty()).toMatchObject({ index: 3, propertyText: '' });
});

test('an edit keeps the priority, and switches a disabled declaration on unless it removes it', () => {
  const [property] = styleOf('/* top: 0 !important; */').allProperties;
  const edited = vi.fn();
  property.setValue('1px', true, true, style => edited(style?.cssText));
  expect(backend.sent('CSS.setPropertyText')[0].params).toMatchObject({
    propertyIndex: 0,
    text: 'top: 1px !important;',
  });
  // The declaration is still in a comment after this reply, so a second command has to switch it
  // on, and the callback waits for that one.
  backend.answer('CSS.setPropertyText', { style: stylePayload('/* top: 1px; */') });
  expect(edited).not.toHaveBeenCalled();
  backend.answer('CSS.toggleProperty', { style: stylePayload('top: 1px;') });

  // Blank text removes the declaration. There is nothing to switch on, so one reply completes the
  // edit.
  property.setText(' ', false, true, style => edited(style?.cssText));
  backend.answer('CSS.setPropertyText', { style: stylePayload('/* left: 0; */') });
  expect(edited.mock.calls.flat()).toEqual(['top: 1px;', '/* left: 0; */']);
  // One mark for each edit, though the first took two commands.
  expect(undoMarks()).toBe(2);
});

// In turn an error, a reply without a style, and a style that has lost its id.
test.each([['No'], [{}], [{ style: { ...stylePayload('left: 0;'), styleId: undefined } }]])(
  'after the reply %j an edit has changed and marked nothing',
  reply => {
    const [property] = styleOf('top: 0;').allProperties;
    const edited = vi.fn();
    property.setText('left: 0;', true, true, edited);
    backend.answer('CSS.setPropertyText', reply);
    // The callback is called exactly once, with null, and the property keeps its old text.
    expect([edited.mock.calls, property.text, undoMarks()]).toEqual([[[null]], 'top: 0;', 0]);
  },
);

test('a style without an id refuses edits and leaves no mark behind', () => {
  const computed = CSSStyleDeclaration.parseComputedStylePayload([{ name: 'top', value: '0' }]);
  expect(() => computed.appendProperty('a', 'b')).toThrow('No style id');
  expect(() => computed.allProperties[0].setDisabled(true)).toThrow('No owner style id');
  const changed = vi.fn();
  Velsor.cssModel.addEventListener('StyleSheetChanged', changed);
  // The refused calls must not leave an edit open. This report comes outside of any edit, and the
  // model passes on no event for it.
  backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
  expect(changed).not.toHaveBeenCalled();
});

test('where sheets have numbers for ids, a rule knows its file and can be edited', () => {
  backend.report('CSS.styleSheetAdded', { header: { styleSheetId: 7, sourceURL: sheetURL } });
  const id = { styleSheetId: 7, ordinal: 2 };
  const payload = rulePayload('a { top: 0; }');
  const rule = CSSRule.parsePayload({ ...payload, ruleId: id, style: { ...payload.style, styleId: id } });
  expect(rule.resourceURL()).toBe(sheetURL);
  rule.style.allProperties[0].setText('left: 0;', true, true);
  // The sheet's id goes out as text, while `ordinal` returns to the backend untouched.
  expect(backend.sent('CSS.setPropertyText')[0].params).toMatchObject({
    styleId: { styleSheetId: '7', ordinal: 2 },
  });
});

test('selectors and declarations of a sheet inside a document are shifted to where the sheet begins', () => {
  addStyleSheet(backend, { isInline: true, startLine: 5, startColumn: 10 });
  const mapped = vi.spyOn(Velsor.cssModel, 'rawLocationToUILocation');
  const first = CSSRule.parsePayload(rulePayload('a, b { top: 0; }'));
  const third = CSSRule.parsePayload(rulePayload('a { top: 0; }', {}, 2));
  expect([first.columnNumberInSource(1), third.rawLocation]).toEqual([13, new CSSLocation(sheetURL, 7, 0)]);
  first.style.allProperties[0].uiLocation(true);
  third.style.allProperties[0].uiLocation(false);
  // In the first rule "top" stands at column 7, so 10 + 7 = 17. In the other it stands at 4 and
  // its value five further on, at 9, with no shift.
  expect(mapped.mock.calls.flat()).toEqual([
    new CSSLocation(sheetURL, 5, 17),
    new CSSLocation(sheetURL, 7, 9),
  ]);
  expect(CSSRule.parsePayload(rulePayload('a {}', { origin: 'user-agent' })).rawLocation).toBeUndefined();
});

test('the sheet of added rules lies beside the document of its frame', () => {
  loadPage(backend, 'http://shop.test/a/b.html');
  expect(addStyleSheet(backend, { origin: 'scrutor' }).resourceURL()).toBe(
    'scrutor://shop.test/a/scrutor-stylesheet',
  );
  expect(addStyleSheet(backend, { origin: 'scrutor', frameId: 'unknown' }).resourceURL()).toBe('');
});

test('malformed rules throw nowhere and keep the places of their declarations', () => {
  addStyleSheet(backend);
  const rule = rulePayload('a { top: 0; }', { media: [{ text: 'print', source: 'mediaRule' }] });
  const matches = matchPayloads(rule);
  const inherited = [{ inlineStyle: stylePayload('top: 0;') }];
  // There is no assertion in the loop: a parser that throws on one of the variants fails the test.
  // Each variant needs a request of its own to answer.
  for (const reply of mutationsOf({
    matchedCSSRules: matches,
    pseudoElements: [{ matches: [] }],
    inherited,
  })) {
    Velsor.cssModel.getMatchedStylesAsync(1, true, true, () => {});
    backend.answer('CSS.getMatchedStylesForNode', reply as object);
  }
  const loaded = vi.fn();
  CSSStyleSheet.createForId('main', sheet => loaded(sheet?.rules[0].style.getLiveProperty('top')?.index));
  // The null must hold place 0, so that "top" is found at 1. Edits send this index to the backend,
  // so a dropped entry would make them hit another declaration.
  const cssProperties = [null, { name: 'top', value: '0' }];
  backend.answer('CSS.getStyleSheet', { styleSheet: { rules: [{ style: { cssProperties } }] } });
  expect(loaded).toHaveBeenCalledWith(1);
});
