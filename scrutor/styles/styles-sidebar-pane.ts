import type { CSSRule } from '../css/records/css-rule.ts';
import type { CSSStyleDeclaration } from '../css/records/css-style-declaration.ts';
import type { MatchedStyles } from '../css/records/matched-styles.ts';
import type { DOMNode } from '../dom/dom-node.ts';
import { EditQueue } from '../foundation/edit-queue.ts';
import { briefWait, inTime } from '../foundation/in-time.ts';
import { settings } from '../foundation/settings/settings.ts';
import type { TextRange } from '../foundation/text/text-range.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { appropriateSelectorFor } from '../nodes/node-paths.ts';
import type { SetPseudoClassCallback } from '../nodes/tree/node-menu.ts';
import { isBeingEdited } from '../ui/input/editing.ts';
import { markOutdated } from '../ui/input/outdated.ts';
import { keepKeysForNextField } from '../ui/input/type-ahead.ts';
import { isUserTyping } from '../ui/input/typing.ts';
import { isUserActing } from '../ui/input/user-input.ts';
import { Linkifier } from '../ui/link/linkifier.ts';
import { ContextMenu } from '../ui/menu/context-menu.ts';
import { SidebarPane } from '../ui/view/sidebar/sidebar-pane.ts';
import type { NodeStyles } from './cascade/style-rule-entry.ts';
import type { ComputedStyleSidebarPane } from './computed-style-sidebar-pane.ts';
import { createColorFormatSelector } from './pane/color-format-selector.ts';
import { EditMarks } from './pane/edit-marks.ts';
import { ElementStateStrip, forcedPseudoClasses } from './pane/element-state-strip.ts';
import { NavigationHover } from './pane/navigation-hover.ts';
import { PressWatch } from './pane/press-watch.ts';
import { RebuildPacer } from './pane/rebuild-pacer.ts';
import { SectionList } from './pane/section-list.ts';
import { SpectrumPopupHelper } from './picker/spectrum-popup-helper.ts';
import { BlankStylePropertiesSection } from './sections/blank-style-properties-section.ts';
import type { SectionPane, StylesSidebarPaneEvents } from './sections/section-pane.ts';
import type { StylePropertiesSection } from './sections/style-properties-section.ts';
import './styles-sidebar-pane.css';

/** The calls of `_refreshUpdate` that one computed style is to serve. */
interface PendingRefresh {
  editedSections: Set<StylePropertiesSection>;
  callbacks: (() => void)[];
  /** A call came after the request was sent, so its reply may be out of date. */
  isOvertaken: boolean;
}

/** After this long, in ms, the styles of the next element are asked for although those of the last have not come. */
const longestRebuildWait = 1000;

/** Time for a resizing of the page to end, in ms. */
const frameResizeDelay = 100;

/**
 * The rules that bear on the selected element, in the order of the cascade; it also fills the computed pane.
 *
 * A *rebuild* asks the backend for all styles and makes all sections anew. A *refresh* keeps the sections and runs
 * the cascade over them again, as after an edit.
 */
export class StylesSidebarPane extends SidebarPane<StylesSidebarPaneEvents> implements SectionPane {
  /** Always an element. */
  node: DOMNode | undefined;
  /** The Elements panel's note that it owes the pane an `update`. */
  needsUpdate = false;
  readonly marks = new EditMarks(() => this._pacer.resume());
  readonly linkifier = new Linkifier(new Linkifier.DefaultCSSFormatter());
  readonly spectrumHelper = new SpectrumPopupHelper();

  private readonly _sections: SectionList;
  private readonly _stateStrip: ElementStateStrip;
  private readonly _nodeButtons: HTMLButtonElement[];
  private readonly _presses: PressWatch;
  private readonly _pacer: RebuildPacer;
  private readonly _hover = new NavigationHover(this.element);
  private readonly _rebuilds = new EditQueue(longestRebuildWait);
  private readonly _orders = new EditQueue(longestRebuildWait);
  /** As they were at the last rebuild. */
  private _forcedStates = '';
  private _pendingRefresh: PendingRefresh | undefined;
  private _latestFetch: object | undefined;
  /** The rules are asked for again at the next look, and not before: a backend may refuse them for ever. */
  private _areRulesRefused = false;
  /** How often a sheet has got a text from here. */
  private _textReplacements = 0;
  /** A new rule is wanted for an element whose styles have not come yet. To be called once its field is open. */
  private _typeIntoNewRule: (() => void) | undefined;
  private _frameResizeTimer: number | undefined;

  constructor(
    private readonly _computedStylePane: ComputedStyleSidebarPane,
    setPseudoClassCallback: SetPseudoClassCallback,
  ) {
    super(UIString('Styles'));
    _computedStylePane._stylesSidebarPane = this;
    this._sections = new SectionList(this, _computedStylePane.bodyElement);
    this._presses = new PressWatch([this.element, _computedStylePane.element]);
    this._pacer = new RebuildPacer(
      () => this._rebuildUpdate(),
      () => this._isOnScreen() && !this.marks.isBusy,
      this._presses,
    );

    this.titleElement.classList.add('styles-toolbar');
    const addButton = this.addTitleButton('add', UIString('New Style Rule'), () => this._createNewRule());
    const stateButton = this.addTitleButton('element-state', UIString('Toggle Element State'), () => {
      if (this._stateStrip.toggle()) this.expand();
    });
    this._nodeButtons = [addButton, stateButton];
    this._enableNodeButtons();
    this._stateStrip = new ElementStateStrip(stateButton, setPseudoClassCallback);
    this.titleElement.append(createColorFormatSelector());

    this.element.classList.add('styles-pane');
    this.bodyElement.append(this._stateStrip.element, this._sections.element);
    this.element.addEventListener('contextmenu', event => this._showContextMenu(event), true);
    this._followSettings();
    this._followModels();
  }

  get showsSelectedNode(): boolean {
    return this.node === this._sections.node;
  }

  get mayStartEditing(): boolean {
    const isTypingElsewhere = !isUserActing() && isBeingEdited(document.activeElement);
    return this.isShowing() && this.showsSelectedNode && !this.marks.isEditingStyle && !isTypingElsewhere;
  }

  /** A text node stands for its parent. With any other node that is no element, only a forced update empties the pane. */
  update(selectedNode: DOMNode | null | undefined, forceUpdate = false): void {
    this.spectrumHelper.hide();
    this._hover.discard();
    const node = elementFor(selectedNode) ?? (forceUpdate || !selectedNode ? undefined : this.node);
    const isCurrent =
      selectedNode === this.node &&
      !this._pacer.isWanted &&
      forcedPseudoClasses(node).join() === this._forcedStates;
    if (node !== this.node) {
      this.marks.clear();
      this._typeIntoNewRule = undefined;
    }
    this.node = node;
    this._enableNodeButtons();
    this._stateStrip.update(node);
    if (isCurrent && !forceUpdate) this._refreshUpdate();
    else this._rebuildUpdate();
  }

  override wasShown(): void {
    super.wasShown();
    this.catchUp();
  }

  override willHide(): void {
    this.spectrumHelper.hide();
    this._hover.discard();
    if (!this._isMoving) this._endEdit();
    super.willHide();
  }

  /** What has been typed is kept, as when the user clicks elsewhere. */
  private _endEdit(): void {
    const focused = document.activeElement;
    if (focused instanceof HTMLElement && this.element.contains(focused)) focused.blur();
    this.marks.cancelEditIn(this.element);
  }

  /** Rebuilds if the page has changed while neither this pane nor the computed one was on screen, or refused the rules. */
  catchUp(): void {
    if (this._areRulesRefused) this._pacer.request();
    else this._pacer.resume();
  }

  requestRebuild(): void {
    this._pacer.request();
  }

  requestOrder(): void {
    const { node } = this;
    if (node) this._orders.preview(done => this._fetchOrder(node, done));
  }

  followEdit(rule: CSSRule | undefined, before: TextRange | undefined, after: TextRange | undefined): void {
    if (rule?.id && before && after) this._sections.followEdit(rule.id.styleSheetId, before, after);
  }

  removeSection(section: StylePropertiesSection): void {
    this._sections.removeSection(section);
  }

  private _enableNodeButtons(): void {
    for (const button of this._nodeButtons) button.disabled = !this.node;
  }

  private _isOnScreen(): boolean {
    return this.isShowing() || this._computedStylePane.isShowing();
  }

  // Rebuilding

  private _rebuildUpdate(): void {
    const { node } = this;
    this._pacer.forget();
    this._areRulesRefused = false;
    if (!node) {
      this._rebuilds.dropPreview();
      this._sections.clear();
      this._markOutdated();
      return;
    }
    this._markOutdated();
    this._forcedStates = forcedPseudoClasses(node).join();
    this._rebuilds.preview(done => this._fetchStyles(node, done));
  }

  private _fetchStyles(node: DOMNode, done: () => void): void {
    // The reply to the last request has the rules shown; as a rule it finds the others' results. One that comes later
    // still counts, unless there is a newer fetch by then.
    const fetch = {};
    this._latestFetch = fetch;
    let show: (() => void) | undefined;
    const isLate = () => show !== undefined && fetch === this._latestFetch && node === this._sections.node;
    let computedStyle: CSSStyleDeclaration | null = null;
    let isComputedStyleDue = false;
    let attributeStyles: Pick<NodeStyles, 'inlineStyle' | 'attributesStyle'> = {
      inlineStyle: null,
      attributesStyle: null,
    };
    if (this._computedStylePane.isShowing()) {
      Velsor.cssModel.getComputedStyleAsync(node.id, (style, wasReset) => {
        computedStyle = style;
        isComputedStyleDue = wasReset;
        if (!isLate()) return;
        this._sections.setComputedStyle(style);
        this._finishRefresh({ editedSections: new Set(), callbacks: [], isOvertaken: false });
        if (wasReset) this._askForComputedStyleAgain();
      });
    }
    Velsor.cssModel.getInlineStylesAsync(node.id, (inlineStyle, attributesStyle) => {
      attributeStyles = { inlineStyle, attributesStyle };
      if (inlineStyle && isLate()) show?.();
    });
    Velsor.cssModel.getMatchedStylesAsync(node.id, true, true, matched => {
      const isCurrent = node === this.node;
      if (isCurrent) this._areRulesRefused = !matched;
      show = () => this._show(matched && { ...matched, ...attributeStyles, node }, computedStyle);
      if (isCurrent) show();
      done();
      if (isCurrent && isComputedStyleDue) this._askForComputedStyleAgain();
    });
  }

  private _fetchOrder(node: DOMNode, done: () => void): void {
    const replacements = this._textReplacements;
    const take = (matched: MatchedStyles | null) => {
      done();
      if (node !== this.node || !this.showsSelectedNode) return;
      if (!matched) this._pacer.request();
      // The rules may go by other ids by now, or will have changed once the button is released.
      else if (replacements !== this._textReplacements || this._presses.isButtonDown)
        this._presses.afterClick(() => this.requestOrder());
      else this._sections.reorder(matched);
    };
    const reply = inTime(take, () => take(null));
    Velsor.cssModel.getMatchedStylesAsync(node.id, true, true, reply);
  }

  private _show(styles: NodeStyles | null, computedStyle: CSSStyleDeclaration | null): void {
    const isSameNode = this._sections.node === this.node;
    if (!styles) {
      if (!isSameNode) this._sections.clear();
    } else if (this.marks.isBusy || (isSameNode && this._presses.isButtonDown)) {
      // What the user is about to change will make these styles old.
      this._pacer.request();
    } else {
      this._sections.rebuild(styles, computedStyle);
    }
    this._markOutdated();
    if (this._typeIntoNewRule) this._createAwaitedRule();
  }

  /** The styles of the last element stay until those of the next have come. */
  private _markOutdated(): void {
    const isOutdated = Boolean(this._sections.node) && !this.showsSelectedNode;
    markOutdated(this._sections.element, isOutdated);
    markOutdated(this._computedStylePane.bodyElement, isOutdated);
  }

  // Refreshing

  /** The computed style is fetched only for a pane that shows it, or when that is forced. */
  _refreshUpdate(editedSection?: StylePropertiesSection, forceFetch = false, callback?: () => void): void {
    const refresh = this._pendingRefresh ?? { editedSections: new Set(), callbacks: [], isOvertaken: false };
    if (editedSection) refresh.editedSections.add(editedSection);
    if (callback) refresh.callbacks.push(callback);
    if (this._pendingRefresh) {
      refresh.isOvertaken = true;
    } else if (this.node && (forceFetch || this._computedStylePane.isShowing())) {
      this._fetchComputedStyle(this.node, refresh);
    } else {
      this._sections.setComputedStyle(null);
      this._finishRefresh(refresh);
    }
  }

  private _fetchComputedStyle(node: DOMNode, refresh: PendingRefresh): void {
    this._pendingRefresh = refresh;
    refresh.isOvertaken = false;
    const finish = () => {
      if (refresh === this._pendingRefresh) this._pendingRefresh = undefined;
      this._finishRefresh(refresh);
    };
    // An edit is done when its refresh is. The answer may be lost; one that is only late still counts.
    const timer = setTimeout(finish, briefWait);
    Velsor.cssModel.getComputedStyleAsync(node.id, (style, wasReset) => {
      clearTimeout(timer);
      if (refresh === this._pendingRefresh && refresh.isOvertaken && this.node) {
        this._fetchComputedStyle(this.node, refresh);
        return;
      }
      // After a reset the old values stay for the moment that the new ones take.
      if (node === this._sections.node && !wasReset) this._sections.setComputedStyle(style);
      finish();
      if (wasReset && node === this.node) this._askForComputedStyleAgain();
    });
  }

  /** The press that has ended an edit may be on one of the rows that are to go. */
  private _finishRefresh({ editedSections, callbacks }: PendingRefresh): void {
    this._presses.afterClick(() => {
      this._sections.refreshAfterEdits(editedSections);
      editedSections.clear();
      for (const callback of callbacks.splice(0)) callback();
    });
  }

  private _askForComputedStyleAgain(): void {
    if (this._computedStylePane.isShowing()) this._refreshUpdate();
  }

  // What causes either

  private _followSettings(): void {
    const showUserStyles = () =>
      this.element.classList.toggle('show-user-styles', settings.showUserAgentStyles.get());
    showUserStyles();
    settings.showUserAgentStyles.addChangeListener(showUserStyles);
    settings.colorFormat.addChangeListener(() => this._sections.refresh(() => true));
  }

  private _followModels(): void {
    const { cssModel, domAgent, resourceTreeModel } = Velsor;
    cssModel.addEventListener('StyleSheetChanged', () => this._stylesChanged(true));
    // The first new rule brings a sheet of its own.
    cssModel.addEventListener('StyleSheetAdded', ({ data }) =>
      this._stylesChanged(data.origin === 'scrutor'),
    );
    for (const type of ['StyleSheetRemoved', 'MediaQueryResultChanged'] as const)
      cssModel.addEventListener(type, () => this._stylesChanged(false));
    // A file's text is sent by an extension, or after another program's save, also while a field is open here.
    cssModel.addEventListener('StyleSheetTextReplaced', () => this._textReplacements++);
    for (const type of ['StyleSheetChangedByPage', 'StyleSheetTextReplaced'] as const) {
      cssModel.addEventListener(type, ({ data: styleSheetId }) => {
        this._sections.markOutdated(styleSheetId);
        this._pacer.request();
      });
    }
    for (const type of ['AttrModified', 'AttrRemoved'] as const) {
      domAgent.addEventListener(type, ({ data }) => {
        if (!this._canAffectCurrentStyles(data.node)) return;
        // An edit in this pane changes no other attribute, and the inline style only of its own element.
        if (data.name === 'style' && this._sections.isInlineStyleBeingEdited(data.node))
          this._stylesChanged(true);
        else this._pacer.request();
      });
    }
    resourceTreeModel.addEventListener('FrameResized', () => {
      clearTimeout(this._frameResizeTimer);
      this._frameResizeTimer = window.setTimeout(() => this._pacer.request(), frameResizeDelay);
    });
  }

  /** An edit shows its own changes. Those of the page are shown as soon as nothing is being edited. */
  private _stylesChanged(mayBeEdit: boolean): void {
    const isOwnChange = mayBeEdit && this.marks.isBusy && Velsor.cssModel.isEditUnderWay;
    if (this.node && !isOwnChange) this._pacer.request();
  }

  /** Selectors look at an element, at its siblings and at its ancestors. */
  private _canAffectCurrentStyles(changed: DOMNode): boolean {
    const { node } = this;
    return Boolean(node && (changed.parentNode === node.parentNode || changed.isAncestor(node)));
  }

  // Commands

  private _createNewRule(): void {
    this.expand();
    this.marks.cancelEditIn(this.element);
    const { node } = this;
    if (node && !this.showsSelectedNode) {
      this._typeIntoNewRule = keepKeysForNextField(() => {
        this._typeIntoNewRule = undefined;
      });
    }
    if (!node || !this.mayStartEditing) return;
    const section = new BlankStylePropertiesSection(this, appropriateSelectorFor(node, true));
    this._sections.addBlankSection(section);
    section.startEditingSelector();
  }

  private _createAwaitedRule(): void {
    const typeKeptKeys = this._typeIntoNewRule;
    this._typeIntoNewRule = undefined;
    if (this.showsSelectedNode && !isUserTyping()) this._createNewRule();
    typeKeptKeys?.();
  }

  /** A plain click on a link edits or follows it; this is the way to its other uses. */
  private _showContextMenu(event: MouseEvent): void {
    const contextMenu = new ContextMenu(event);
    if (event.target) contextMenu.appendApplicableItems(event.target);
    contextMenu.show();
  }
}

function elementFor(node: DOMNode | null | undefined): DOMNode | undefined {
  const candidate = node?.nodeType() === Node.TEXT_NODE ? node.parentNode : node;
  return candidate?.nodeType() === Node.ELEMENT_NODE ? candidate : undefined;
}
