import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { Resource } from '../network/page/resource.ts';
import { resourceForURL } from '../network/page/url-display.ts';
import { PanelDescriptor, type PanelPiece } from '../shell/panel-descriptor.ts';
import type { ResourceLink } from '../ui/link/links.ts';
import type { ResourcesPanel } from './resources-panel.ts';

/** Leads links and menus to the Resources panel, and builds it only when there is something to show. */
export class ResourcesPanelDescriptor extends PanelDescriptor<ResourcesPanel> {
  constructor(piece: PanelPiece<ResourcesPanel>) {
    super('resources', UIString('Resources'), piece);
    Velsor.showResource = showResource;
  }

  override showAnchorLocation(anchor: ResourceLink): boolean {
    // As it was written: resources are found by exactly that text.
    const resource = resourceForURL(anchor.getAttribute('href') ?? '');
    if (!resource || resource.isRedirect) return false;
    showResource(resource, anchor.lineNumber);
    return true;
  }
}

function showResource(resource: Resource, line?: number): void {
  Velsor.scrutorView.showPanel('resources', panel => panel.showResource(resource, line));
}
