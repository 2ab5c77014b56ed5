import { Velsor } from '../../foundation/velsor.ts';
import { ContextMenu } from '../../ui/menu/context-menu.ts';
import type { Layer } from './model/layer.ts';

/** Offers what others know to do with the layer's own node; a layer without one has no menu. */
export function showLayerMenu(event: MouseEvent, layer: Layer | null): void {
  const node = Velsor.domAgent.nodeForId(layer?.nodeId());
  if (!node) return;
  const menu = new ContextMenu(event);
  menu.appendApplicableItems(node);
  menu.show();
}
