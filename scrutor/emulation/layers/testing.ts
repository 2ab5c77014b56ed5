import { startDOMModel, TestPage } from '../../dom/testing.ts';
import { LayersPanel } from './layers-panel.ts';
import type { LayerPayload } from './model/layer.ts';

/** A record of a report, of 100 by 100 px unless it is told otherwise. */
export function layer(layerId: string, parentLayerId?: string, more: Partial<LayerPayload> = {}): object {
  return { layerId, parentLayerId, offsetX: 0, offsetY: 0, width: 100, height: 100, paintCount: 1, ...more };
}

/** The panel over the whole window, on a page with that markup. */
export function showLayers(markup: string) {
  const backend = startDOMModel();
  const page = new TestPage(backend, markup);
  page.load();
  const panel = new LayersPanel();
  panel.markAsRoot();
  panel.show(document.body);
  const report = (...layers: object[]) => backend.report('LayerTree.layerTreeDidChange', { layers });
  return { backend, page, panel, report };
}
