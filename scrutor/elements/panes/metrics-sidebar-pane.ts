import type { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import type { HighlightMode } from '../../dom/highlighter.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { markOutdated } from '../../ui/input/outdated.ts';
import { isSteady } from '../../ui/input/steady-clicks.ts';
import { SidebarPane } from '../../ui/view/sidebar/sidebar-pane.ts';
import { BoxModel, type Metric } from './box-model.ts';
import { InlineStyle, MetricEdit } from './metric-edit.ts';

export interface MetricsSidebarPaneEvents {
  /** The page has taken a value that was committed. */
  'metrics edited': undefined;
}

/** Time for a resizing of the page to end, in ms. */
const frameResizeDelay = 100;

/** The box model of the selected element. What is edited here goes into that element's inline style. */
export class MetricsSidebarPane extends SidebarPane<MetricsSidebarPaneEvents> {
  node: DOMNode | undefined;
  /** An `update` is due when the pane is on screen again. */
  needsUpdate = false;

  private _inlineStyle = new InlineStyle();
  /** May be that of the former node, until the backend has answered for this one. */
  private _drawing: { node: DOMNode; boxModel: BoxModel } | undefined;
  private _edit: MetricEdit | undefined;
  /** What this pane has asked the page to highlight. */
  private _highlightMode: HighlightMode | undefined;
  private _frameResizeTimer: number | undefined;

  constructor() {
    super(UIString('Metrics'));
    this.element.addEventListener('mouseleave', () => {
      if (this._highlightMode) this._highlightDOMNode(undefined);
    });
    this._editOnDoubleClick();

    const { cssModel, domAgent, resourceTreeModel } = Velsor;
    cssModel.addEventListener('StyleSheetChanged', this._innerUpdate, this);
    cssModel.addEventListener('StyleSheetChangedByPage', this._innerUpdate, this);
    cssModel.addEventListener('MediaQueryResultChanged', this._innerUpdate, this);
    for (const type of ['AttrModified', 'AttrRemoved'] as const) {
      domAgent.addEventListener(type, ({ data }) => {
        if (data.node === this.node) this._innerUpdate();
      });
    }
    resourceTreeModel.addEventListener('FrameResized', () => {
      clearTimeout(this._frameResizeTimer);
      this._frameResizeTimer = window.setTimeout(() => this._innerUpdate(), frameResizeDelay);
    });
  }

  update(node: DOMNode | undefined): void {
    if (node !== this.node) {
      this._edit?.cancel();
      this.node = node;
      this._inlineStyle = new InlineStyle(node?.id);
      markOutdated(this.bodyElement, Boolean(this._drawing) && this._drawing?.node !== node);
    }
    this._innerUpdate();
  }

  override willHide(): void {
    if (!this._isMoving) {
      // What has been typed is kept, as when the user clicks elsewhere.
      this.element.querySelector<HTMLElement>('.editing')?.blur();
      this._edit?.cancel();
    }
    if (this._highlightMode) this._highlightDOMNode(undefined);
  }

  private _innerUpdate(): void {
    const { node, _inlineStyle: inlineStyle } = this;
    // Each step of an edit comes back as a change of the page, and a new drawing would take the field away.
    if (this._edit) return;
    if (!this.isShowing()) {
      this.needsUpdate = true;
      return;
    }
    if (node?.nodeType() !== Node.ELEMENT_NODE) {
      this._clear();
      return;
    }
    Velsor.cssModel.getComputedStyleAsync(node.id, (style, wasReset) => {
      if (node !== this.node || this._edit) return;
      if (style) this._updateMetrics(node, style);
      else if (wasReset) this._innerUpdate();
      else if (node !== this._drawing?.node) this._clear();
    });
    Velsor.cssModel.getInlineStylesAsync(node.id, style => {
      if (style?.id) inlineStyle.isEditable = true;
    });
  }

  private _clear(): void {
    this._drawing = undefined;
    markOutdated(this.bodyElement, false);
    this.bodyElement.replaceChildren();
  }

  private _updateMetrics(node: DOMNode, style: CSSStyleDeclaration): void {
    const boxModel = new BoxModel(style, mode => this._highlightDOMNode(mode));
    boxModel.paint(this._highlightMode);
    this._drawing = { node, boxModel };
    markOutdated(this.bodyElement, false);
    this.bodyElement.replaceChildren(boxModel.element);
  }

  private _highlightDOMNode(mode: HighlightMode | undefined): void {
    if (mode === this._highlightMode) return;
    this._highlightMode = mode;
    this._highlightInPage();
    this._drawing?.boxModel.paint(mode);
  }

  private _highlightInPage(): void {
    if (this._highlightMode) Velsor.domAgent.highlightDOMNode(this.node?.id, this._highlightMode);
    else Velsor.domAgent.hideDOMNodeHighlight();
  }

  /**
   * The answer to the edit before may come between the two presses. All is drawn anew then, and may have moved: the first
   * one tells which number is meant, and the browser need not report a double click.
   */
  private _editOnDoubleClick(): void {
    let first: Metric | undefined;
    let latest: MouseEvent | undefined;
    const find = (isMeant: (metric: Metric) => boolean) => this._drawing?.boxModel.metrics.find(isMeant);
    const notePress = (press: MouseEvent) => {
      latest = press;
      if (press.detail < 2) first = find(({ element }) => element === press.target);
    };
    window.addEventListener('mousedown', notePress, true);
    this.bodyElement.addEventListener('mouseup', release => {
      // Firefox counts no release of what was replaced since its press.
      if (latest?.detail !== 2 || release.button || !isSteady(latest, release)) return;
      const isRedrawn = first?.element.isConnected === false;
      const metric = find(({ element, styleProperty }) =>
        isRedrawn ? styleProperty === first?.styleProperty : element === release.target,
      );
      if (metric) this._startEditing(metric);
    });
  }

  private _startEditing(metric: Metric): void {
    if (this._edit || this._drawing?.node !== this.node) return;
    this._edit = new MetricEdit(metric, this._inlineStyle, {
      closed: () => {
        this._edit = undefined;
      },
      written: isCommit => {
        // The highlight takes the new size only when it is asked for again.
        if (this._highlightMode) this._highlightInPage();
        if (isCommit) this.dispatchEventToListeners('metrics edited');
      },
      settled: () => this._innerUpdate(),
    });
  }
}
