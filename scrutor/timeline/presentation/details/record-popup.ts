import type { DOMNode } from '../../../dom/dom-node.ts';
import { secondsToString } from '../../../foundation/text/numbers.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import { Velsor } from '../../../foundation/velsor.ts';
import { buildImagePreviewContents } from '../../../nodes/image-preview.ts';
import { needsPreviewElement } from '../../model/record-styles.ts';
import { createLegendRow, generatePieChart } from '../summaries.ts';
import type { TimelineRecord } from '../timeline-record.ts';
import type { LocationLinks } from './location-links.ts';
import { RecordFacts } from './record-facts.ts';

/** What the details pane shows of one record. Keeps the record's node and picture once they have come. */
export class RecordPopup {
  private _imagePreviewElement: HTMLElement | undefined;
  private _relatedNode: DOMNode | undefined;

  constructor(
    private readonly _record: TimelineRecord,
    private readonly _links: LocationLinks,
  ) {}

  /** Nothing waits for an answer, which may never come: each that brings something is shown when it is there. */
  generateContent(isOfPage: boolean, callback: (content: DocumentFragment) => void): void {
    const show = () => callback(this._createContent());
    show();
    const { type, url, relatedBackendNodeId } = this._record;
    if (url && needsPreviewElement(type) && !this._imagePreviewElement) {
      buildImagePreviewContents(url, false, preview => {
        if (!preview) return;
        this._imagePreviewElement = preview;
        show();
      });
    }
    if (isOfPage && relatedBackendNodeId && !this._relatedNode) {
      Velsor.domAgent.pushNodeByBackendIdToFrontend(relatedBackendNodeId, nodeId => {
        const node = Velsor.domAgent.nodeForId(nodeId);
        if (!node) return;
        this._relatedNode = node;
        show();
      });
    }
  }

  private _createContent(): DocumentFragment {
    const content = document.createDocumentFragment();
    content.append(this._createPieChart());
    if (!this._record.coalesced) {
      const facts = new RecordFacts(this._record, this._links, this._relatedNode, this._imagePreviewElement);
      content.append(facts.element);
    }
    return content;
  }

  private _createPieChart(): HTMLElement {
    const { aggregatedStats, category, coalesced, children, selfTime, cpuTime } = this._record;
    const { element, pieChart, footerElement } = generatePieChart(aggregatedStats, category.name);
    if (coalesced || !children.length) return element;
    // The circle is full already, so this slice covers the beginning of the own category's.
    if (selfTime && cpuTime) pieChart.addSlice(selfTime, category.fillColorStop1);
    const text = UIString('%s %s (Self)', secondsToString(selfTime, true), category.title);
    footerElement.prepend(createLegendRow(category.name, text));
    return element;
  }
}
