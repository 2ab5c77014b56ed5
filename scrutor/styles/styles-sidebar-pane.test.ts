/*
 * Drives the styles pane and the computed pane in a real page against a backend whose answers the
 * tests hold back. A test puts payloads, or a string for an error, into `panes.replies`, then
 * selects a node or reports an event, which queues commands. `answerNext` and `answerAll` deliver
 * the replies, so a test decides what happens between a request and its answer. Results are read
 * back as the text of rows, or as the number of commands still waiting. The helpers and the
 * clean-up read the shared `panes`, so each test has to assign it before it does anything else.
 */
import { afterEach, describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  addStyleSheet,
  computedPayload,
  matchPayloads,
  rulePayload,
  sheetURL,
  stylePayload,
} from '../css/testing.ts';
import { settings } from '../foundation/settings/settings.ts';
import { PaneFixture } from './testing.ts';

const getMatched = 'CSS.getMatchedStylesForNode';
const getComputed = 'CSS.getComputedStyleForNode';

let panes: PaneFixture;

// Runs after a failed test too, so fake timers and a mounted fixture do not leak into the next
// one.
afterEach(() => {
  vi.useRealTimers();
  panes.dispose();
});

/** Selectors and separators, from the top down. */
const outline = () => panes.textsOf('.sidebar-separator, .title > :last-child > span:first-of-type');
/**
 * Counts only requests not yet answered: the number drops back to 0 after `answerAll`, so a count
 * of 1 means one new request since then.
 */
const waiting = (method = getMatched) => panes.backend.sent(method).length;
/**
 * Only the timeout functions are replaced; promises and other clocks go on as usual. Call it
 * before the action whose timer is to be controlled, since a timeout already set stays a real one.
 */
const useFakeTimers = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });

describe('what is shown', () => {
  test('blocks stand in the order of the cascade, with the losers marked', () => {
    panes = new PaneFixture();
    panes.replies['CSS.getInlineStylesForNode'] = { attributesStyle: stylePayload('width: 1px;') };
    // Matched rules come weakest first, so the pane shows them in reverse: `.strong` above `.weak`
    // above the user agent's `p`.
    panes.replies[getMatched] = {
      matchedCSSRules: matchPayloads(
        rulePayload('p { top: 0; }', { origin: 'user-agent' }),
        '.weak { top: 1px; left: 0 !important; }',
        '.strong { top: 2px; top: 3px; left: 1px; }',
      ),
      pseudoElements: [3, 6, 38].map(pseudoId => ({ pseudoId, matches: matchPayloads('::x { top: 4px; }') })),
      inherited: [
        { matchedCSSRules: matchPayloads('div { width: 0; }') },
        {
          inlineStyle: stylePayload('color: red;'),
          matchedCSSRules: matchPayloads('body { color: blue; width: 2px; }'),
        },
      ],
    };
    panes.select('p');
    // The inherited `div` gets no separator, because its only property, `width`, does not inherit.
    // Pseudo id 6 has no known name and falls back to the bare "Pseudo element".
    expect(outline()).toEqual([
      ...['element.style', '.strong', '.weak', 'p[Attributes Style]', 'p'],
      ...['Pseudo ::before element', '::x', 'Pseudo element', '::x'],
      ...['Pseudo ::-gravik-outer-spin-button element', '::x'],
      ...['Inherited from body', 'Style Attribute', 'body'],
    ]);
    // `top: 3px` beats `top: 2px` within its own rule, and `left: 1px` loses to the weaker rule's
    // `!important`. The three `top: 4px` are missing here because each pseudo element has a
    // cascade of its own.
    const losers = ['top: 2px;', 'left: 1px;', 'top: 1px;', 'top: 0;', 'color: blue;'];
    expect(panes.textsOf('.overloaded')).toEqual(losers);
    // `width: 2px` of `body` is not overruled by anything; it is marked because it does not reach
    // the selected element.
    expect(panes.textsOf('.inherited')).toEqual(['width: 2px;']);
    expect(panes.textsOf('.user-rule.read-only .title .subtitle')).toEqual(['user agent stylesheet']);

    settings.showUserAgentStyles.set(false);
    expect(panes.all('.user-rule')[0].checkVisibility()).toBe(false);
  });

  test('a rule names its media, its matching selectors and the place of the first of them, and is copied as CSS', () => {
    panes = new PaneFixture();
    const media = [
      { text: 'print', source: 'mediaRule' },
      { text: 'tv', source: 'linkedSheet', sourceURL: sheetURL },
      { text: 'odd', source: 'unheard-of' },
    ];
    const rule = rulePayload('a, p, b { top: 0; }', { media }, 11);
    // Gives the matching selector `p` another line than the rest of the rule. Lines count from 0
    // in the payload and from 1 in the link, so 12 is shown as `main.css:13`; a link made from the
    // rule's first selector would name another line.
    rule.selectorList.selectors[1].range!.startLine = 12;
    panes.replies[getMatched] = { matchedCSSRules: [{ rule, matchingSelectors: [1] }] };
    panes.select('p');
    expect(panes.textsOf('.selector, .selector-matches')).toEqual(['a, p, b', 'p']);
    // The link's text sits in an attribute, which keeps it out of the copied text checked below.
    expect(panes.all('[data-uncopyable]').map(link => link.dataset.uncopyable)).toEqual(['main.css:13']);

    window.getSelection()!.selectAllChildren(panes.all('.styles-section')[1]);
    expect(
      String(window.getSelection())
        .trim()
        .split(/\s*\n\s*/),
    ).toEqual(['/* odd */', '/* media="tv" */', '@media print {', 'a, p, b {', 'top: 0;', '} }']);
  });

  test('the longhands of a rule without a text fold under their shorthand, which wins as long as one of them does', async () => {
    panes = new PaneFixture();
    const rule = rulePayload('p { margin-top: 1px; top: 0; margin-left: 1px; }', { origin: 'user-agent' });
    rule.style.shorthandEntries = [{ name: 'margin', value: '1px' }];
    panes.replies[getMatched] = { matchedCSSRules: matchPayloads(rule, '.a { margin-top: 0; }') };
    panes.select('p');
    // The shorthand takes the place of its first longhand, so `margin` stands before `top`
    // although `margin-left` came after it.
    expect(panes.textsOf('.user-rule li')).toEqual(['margin: 1px;', 'top: 0;']);
    await userEvent.click(panes.row('margin', '.expand-element'));
    expect(panes.textsOf('.children li')).toEqual(['margin-top: 1px;', 'margin-left: 1px;']);
    // `.a` overrules `margin-top` only. `margin-left` still wins, so the `margin` row itself must
    // not be marked.
    expect(panes.textsOf('.overloaded')).toEqual(['margin-top: 1px;']);
    // The page's change causes a rebuild with new rows; the fold has to be open again in those.
    panes.insertRule('b { top: 0; }');
    panes.answerAll();
    expect(panes.textsOf('.children.expanded li')).toEqual(['margin-top: 1px;', 'margin-left: 1px;']);
    // A user agent rule cannot be edited: a click on a value opens no field, and its rows have no
    // checkboxes.
    await userEvent.click(panes.row('top', '.value'));
    expect([panes.field, panes.all('.user-rule input')]).toEqual([undefined, []]);
  });

  test('a text stands for its parent; without an element, or without its styles, the pane is empty', () => {
    panes = new PaneFixture('p { top: 0; }');
    const { pane, page } = panes;
    pane.update(page.node('p').firstChild, true);
    expect(pane.node).toBe(page.node('p'));
    // This child is neither an element nor a text, so without force the pane stays with `p`.
    pane.update(page.node('div').lastChild);
    expect(pane.node).toBe(page.node('p'));
    pane.update(undefined);
    // Checked before and after the answers: the pane empties at once, and the replies still under
    // way for `p` must not fill it again.
    expect(outline()).toEqual([]);
    panes.answerAll();
    expect(outline()).toEqual([]);

    panes.select('p');
    // A refusal for the element already shown leaves its old sections standing; for another
    // element they would be wrong, so they are cleared.
    panes.replies[getMatched] = 'No node';
    panes.select('p');
    expect(outline()).toEqual(['element.style', 'p']);
    panes.select('b');
    expect(outline()).toEqual([]);
  });

  test('refused styles are asked for again at the next look, once', () => {
    panes = new PaneFixture('p { top: 0; }');
    useFakeTimers();
    // Returns the requests made by showing the pane, those waiting a minute after the answers, and
    // the number of outline entries. The middle 0 proves that a refusal starts no retries by
    // itself.
    const looksAgain = () => {
      panes.pane.detach();
      panes.pane.show(panes.root.element);
      const count = waiting();
      panes.answerAll();
      vi.advanceTimersByTime(60_000);
      return [count, waiting(), outline().length];
    };
    panes.replies[getMatched] = 'No node';
    panes.select('b');
    expect([looksAgain(), looksAgain()]).toEqual([
      [1, 0, 0],
      [1, 0, 0],
    ]);
    // Without an entry of its own the method gets the fixture's usual answer again, so the first
    // look succeeds and the second has nothing to ask.
    delete panes.replies[getMatched];
    expect([looksAgain(), looksAgain()]).toEqual([
      [1, 0, 2],
      [0, 0, 2],
    ]);
  });

  test('the strip forces states, and follows those of the node', async () => {
    panes = new PaneFixture();
    const node = panes.page.node('b');
    node.setUserProperty('pseudoState', ['focus']);
    panes.select('b');
    await userEvent.click(panes.all('.element-state')[0]);
    expect(panes.textsOf('label:has(:checked)')).toEqual([':focus']);
    await userEvent.click(panes.all('td label')[1]);
    expect(panes.forcedStates).toEqual([[node.id, 'hover', true]]);

    // As after the tree's menu, while another tab was in front.
    node.setUserProperty('pseudoState', ['hover']);
    // The node is the same and the update is not forced. Only the difference between the forced
    // states now, `hover`, and those at the last rebuild, `focus`, turns this refresh into a
    // rebuild.
    panes.pane.update(node);
    expect(waiting()).toBe(1);
  });
});

describe('when it is rebuilt', () => {
  test('selections that overtake a reply cost one more rebuild, for the last of them', () => {
    panes = new PaneFixture('p { top: 0; }');
    const before = panes.row('top');
    for (const selector of ['b', 'div', 'hr']) panes.pane.update(panes.page.node(selector), true);
    // These two answers are the inline and the matched styles of `b`. They are not shown, since
    // `hr` is selected by now, but they let the queue send its next request; `div` was replaced
    // while waiting and is never asked for.
    panes.answerNext();
    panes.answerNext();
    expect(panes.row('top')).toBe(before);
    expect(panes.backend.sent(getMatched).map(({ params }) => params!.nodeId)).toEqual([panes.page.id('hr')]);
    panes.answerAll();
    expect(panes.row('top')).not.toBe(before);
  });

  test('styles that never come keep nobody from seeing those of the next element', () => {
    panes = new PaneFixture('p { top: 0; }');
    useFakeTimers();
    const before = panes.row('top');
    for (const selector of ['b', 'div']) {
      panes.pane.update(panes.page.node(selector), true);
      // Drops the request for `b` unanswered, so that the one for `div` stays queued behind a
      // reply that never comes.
      panes.backend.commands.length = 0;
    }
    // Until then the rules are not those of the selected element.
    panes.row('top', 'input').click();
    expect([panes.row('top', 'input').matches(':checked'), panes.backend.commands]).toEqual([true, []]);
    // Equals `longestRebuildWait`, after which the queue stops waiting for `b` and asks for `div`.
    vi.advanceTimersByTime(1000);
    panes.answerAll();
    expect(panes.row('top')).not.toBe(before);
  });

  test('events that bear on the element rebuild at once, then at most every 250 ms', () => {
    panes = new PaneFixture();
    useFakeTimers();
    // Answers after counting, so each call reports only the rebuilds of its own span of time.
    const rebuildsAfter = (milliseconds: number) => {
      vi.advanceTimersByTime(milliseconds);
      const count = waiting();
      panes.answerAll();
      return count;
    };
    // `hr` is neither a sibling nor an ancestor of the selected element, so no selector can make
    // its class matter there.
    panes.page.setAttribute('hr', 'class', 'a');
    expect(rebuildsAfter(0)).toBe(0);
    panes.page.setAttribute('b', 'class', 'a');
    expect(rebuildsAfter(0)).toBe(1);
    panes.page.setAttribute('body', 'class', 'a');
    // The last rebuild was just now, so this one is held until 249 + 1 = 250 ms have passed. The
    // further 1000 ms show that it is not repeated, and leave the pacer idle, so that the next
    // event rebuilds at once.
    expect([rebuildsAfter(249), rebuildsAfter(1), rebuildsAfter(1000)]).toEqual([0, 1, 0]);
    addStyleSheet(panes.backend, { styleSheetId: 'late' });
    expect([rebuildsAfter(0), rebuildsAfter(1000)]).toEqual([1, 0]);
    panes.insertRule('b { top: 1px; }');
    expect([rebuildsAfter(0), rebuildsAfter(1000)]).toEqual([1, 0]);
    panes.backend.report('Page.frameResized');
    // The wait here is the 100 ms given to a resize to end, not the pacer's 250 ms.
    expect([rebuildsAfter(99), rebuildsAfter(1)]).toEqual([0, 1]);
  });

  test('a hidden pane asks for nothing, and catches up when it is shown', () => {
    panes = new PaneFixture();
    panes.pane.detach();
    panes.page.setAttribute('p', 'class', 'a');
    expect(panes.backend.commands).toEqual([]);
    panes.pane.show(panes.root.element);
    expect(waiting()).toBe(1);
  });

  test('neither an event nor a reply takes a row away under a pressed button', async () => {
    panes = new PaneFixture('p { top: 0; }');
    const row = panes.row('top');
    panes.pane.update(panes.page.node('p'), true);
    row.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, buttons: 1 }));
    // The reply arrives while the button is down. It is discarded in favour of a later rebuild, as
    // using it would replace the row being pressed.
    panes.answerAll();
    panes.page.setAttribute('p', 'class', 'a');
    expect([row.isConnected, waiting()]).toEqual([true, 0]);
    row.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
    // The reply and the attribute change together cost one rebuild. It comes some time after the
    // release, so that the click can still reach its row, hence the polling.
    await expect.poll(waiting).toBe(1);
  });

  // The first function runs before the field opens, the second while it is open. Only the first
  // case needs both, to have a request already under way when the edit starts.
  test.each<[string, () => void, () => void]>([
    ['a reply that was under way', () => panes.page.setAttribute('p', 'class', 'a'), () => panes.answerAll()],
    ['a resize', () => {}, () => panes.backend.report('Page.frameResized')],
    ['what the page does to a node', () => {}, () => panes.page.setAttribute('p', 'class', 'a')],
    ['what the page does to a sheet', () => {}, () => panes.insertRule('b { top: 1px; }')],
  ])('%s waits for the end of an edit', async (_name, before, during) => {
    panes = new PaneFixture('p { top: 0; }');
    useFakeTimers();
    before();
    panes.row('top', '.value').click();
    during();
    vi.advanceTimersByTime(1000);
    // Brackets enclose what is being edited. The second passed is longer than both the resize
    // delay and the pacer's interval, so only the open edit can be holding the rebuild back.
    expect([panes.field, waiting()]).toEqual(['top: [0];', 0]);
    await userEvent.keyboard('{Escape}');
    expect(waiting()).toBe(1);
  });

  test('a selection that comes without a blur ends the edit and takes its preview back', async () => {
    panes = new PaneFixture('p { top: 0; }');
    await userEvent.click(panes.row('top', '.value'));
    await userEvent.keyboard('{ArrowUp}');
    panes.answerAll();
    expect(panes.declarations()).toBe('top: 1;');
    // `update` itself has to clear the edit marks here, because no blur comes first; otherwise the
    // previewed `top: 1` would stay in the sheet.
    panes.select('b');
    expect([panes.declarations(), panes.field, panes.pane.marks.isBusy]).toEqual([
      'top: 0;',
      undefined,
      false,
    ]);
  });
});

describe('the computed pane', () => {
  const visibleRows = () =>
    panes.all('.computed-style li').flatMap(row => (row.checkVisibility() ? row.textContent.trim() : []));

  function showComputed(...rules: string[]): void {
    panes = new PaneFixture(...rules);
    // While the computed pane is hidden, its style must not be asked for at all.
    expect(panes.answered).not.toContain(getComputed);
    panes.root.element.append(panes.computedPane.titleElement);
    panes.computedPane.show(panes.root.element);
    panes.answerAll();
  }

  test('shows what rules set, and where it comes from; open rows stay open through edits, also by the page', async () => {
    showComputed('.a { color: red; /* top: 0; */ }', '.b { COLOR: blue; }');
    // `top` is missing because its only declaration is commented out, while `display` shows
    // without any rule that sets it.
    expect(visibleRows()).toEqual(['color: red;', 'display: block;']);
    await userEvent.click(panes.all('.computed-style .parent .gravik-css-property')[0]);
    expect(visibleRows()).toEqual(['color: red;', '.a - red', '.b - blue', 'display: block;']);
    // `COLOR` counts as the same property as `color`, so `.b` is listed as the loser against `.a`.
    expect(panes.textsOf('.computed-style .overloaded')).toEqual(['.b - blue ']);

    panes.insertRule('b { top: 0; }');
    panes.answerAll();
    expect(visibleRows()).toContain('.a - red');
    panes.row('color', 'input').click();
    panes.answerAll();
    await userEvent.click(panes.computedPane.titleElement.firstElementChild!);
    // With the declaration in `.a` switched off, only `.b` is left as a source. The value still
    // reads `red` because the backend's computed answer is fixed. The title's control adds the
    // properties that no rule sets.
    expect(visibleRows()).toEqual(['-x: 0;', 'color: red;', '.b - blue', 'display: block;', 'top: auto;']);
    expect(settings.showInheritedComputedStyleProperties.get()).toBe(true);
  });

  test('is asked for again after a reset, and not after an error', () => {
    showComputed();
    panes.pane.update(panes.page.node('b'), true);
    // The change comes while the computed style is under way, so that request ends as a reset and
    // has to be made again for the values to appear.
    panes.backend.report('CSS.styleSheetChanged', { styleSheetId: 'main' });
    panes.answerAll();
    expect(visibleRows()).toEqual(['display: block;']);

    panes.replies[getComputed] = 'No node';
    panes.answered.length = 0;
    panes.select('p');
    // An error is no reset: asking again after it could go on for ever, so exactly one request is
    // expected.
    expect([visibleRows(), panes.answered.filter(method => method === getComputed).length]).toEqual([[], 1]);
  });

  test('and the inline style show also when they are answered after the rules', () => {
    showComputed('.a { left: 0; }');
    panes.changeInlineStyle('top: 5px;');
    panes.pane.update(panes.page.node('b'), true);
    // Delivers the matched rules first. The inline and computed styles then come late and have to
    // be added to sections already built.
    panes.backend.commands.reverse();
    panes.answerAll();
    expect(visibleRows()).toEqual(['display: block;', 'top: auto;']);
    expect(panes.row('top').textContent).toContain('5px');
  });

  test('a reset while a commit waits for it does not keep Tab from moving on', async () => {
    showComputed('p { top: 0; left: 0; }');
    await userEvent.click(panes.row('top', '.value'));
    await userEvent.keyboard('1{Tab}');
    // Stops at the point where the commit only waits for the computed style; the move to the next
    // field is a callback of that refresh.
    while (!waiting(getComputed)) panes.answerNext();
    addStyleSheet(panes.backend, { styleSheetId: 'late' });
    // Nothing more has been answered: the reset alone ends the wait and opens the name field of
    // `left`.
    expect(panes.field).toBe('[left]: 0;');
  });

  test('that is not answered costs no edit, and shows when it comes after all', async () => {
    showComputed();
    panes.changeInlineStyle('top: 0; left: 0;');
    panes.select('p');
    const { commands } = panes.backend;
    // Answers everything except computed styles, by moving the next other command to the front.
    // With a computed request first and another second, the first pass answers nothing, the second
    // answers the other one, and the loop ends at index -1. Searching anew each time also finds
    // commands that an answer has caused.
    const answerOthers = () => {
      for (let next = 0; next >= 0; next = commands.findIndex(({ method }) => method !== getComputed)) {
        commands.unshift(...commands.splice(next, 1));
        if (commands.length && commands[0].method !== getComputed) panes.answerNext();
      }
    };
    for (const name of ['top', 'left']) {
      await userEvent.click(panes.row(name, '.value'));
      // Real timers run here, since the refresh after the first edit can only end by its timeout.
      await expect.poll(() => panes.field).toBe(`${name}: [0];`);
      await userEvent.keyboard('1px{Enter}');
      answerOthers();
    }
    expect(panes.declarations(0)).toBe('top: 1px; left: 1px;');
    // The late reply still counts although its refresh is long finished. It holds no `left`, so
    // that property gets no row.
    panes.replies[getComputed] = { computedStyle: computedPayload({ top: '1px' }) };
    panes.answerAll();
    expect(visibleRows()).toEqual(['top: 1px;']);
  });

  test('two changes that wait for one computed style both come to be shown', () => {
    showComputed('.a { top: 0; }', '.b { left: 0; }');
    panes.row('top', 'input').click();
    panes.row('left', 'input').click();
    panes.answerAll();
    // Both edited sections are collected in the one pending refresh; if only the first caller's
    // were kept, the second row would not show as disabled.
    expect(panes.textsOf('.disabled')).toEqual(['/* top: 0; */', '/* left: 0; */']);
  });
});
