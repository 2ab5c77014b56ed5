import { enclosingNodeOrSelfWithNodeName } from '../../foundation/page/nodes.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { Resource } from '../../network/page/resource.ts';
import type { ResourceTreeFrame } from '../../network/page/resource-tree-frame.ts';
import { treeElementOf } from '../../ui/tree/tree-node.ts';
import type { StorageSection } from '../storage-section.ts';
import type { ViewArea } from '../view-area.ts';
import { FrameResourceTreeElement } from './frame-resource-tree-element.ts';
import { FrameTreeElement } from './frame-tree-element.ts';
import { StorageCategoryTreeElement } from './storage-category-tree-element.ts';

/** The page's frames with their files. */
export class FramesSection implements StorageSection {
  private readonly _category: StorageCategoryTreeElement;
  private readonly _treeElementForFrameId = new Map<string, FrameTreeElement>();
  private _hoveredElement: FrameTreeElement | undefined;

  /** `_documentListed` hears of every address that a frame takes. */
  constructor(
    private readonly _viewArea: ViewArea,
    private readonly _documentListed: (url: string) => void,
  ) {
    this._category = new StorageCategoryTreeElement(_viewArea, UIString('Frames'), 'Frames', [
      'frame-storage-tree-item',
    ]);
  }

  get categories(): StorageCategoryTreeElement[] {
    return [this._category];
  }

  get isOpen(): boolean {
    return this._category.expanded;
  }

  initialize(): void {
    const model = Velsor.resourceTreeModel;
    model.addEventListener('FrameAdded', ({ data }) => this._frameAdded(data));
    model.addEventListener('FrameNavigated', ({ data }) => this._frameNavigated(data));
    model.addEventListener('FrameDetached', ({ data }) => this._frameDetached(data));
    model.addEventListener('ResourceAdded', ({ data }) => this._resourceAdded(data));
    if (model.mainFrame) this._addFrameTree(model.mainFrame);

    const { element } = this._category.treeOutline!;
    element.addEventListener('mousemove', event => this.pointAt(event.target));
    element.addEventListener('mouseout', () => this.pointAt(null));
  }

  showResource(resource: Resource, line?: number, column?: number): void {
    const element = this._category.treeOutline!.getCachedTreeElement(resource);
    if (!(element instanceof FrameResourceTreeElement)) return;
    element.revealAndSelect(true);
    if (line !== undefined) element.highlightPosition(line, column);
  }

  private _addFrameTree(frame: ResourceTreeFrame): void {
    this._frameAdded(frame);
    for (const child of frame.childFrames) this._addFrameTree(child);
    for (const resource of frame.resources) this._resourceAdded(resource);
  }

  private _frameAdded(frame: ResourceTreeFrame): void {
    const parent = frame.parentFrame ? this._treeElementForFrameId.get(frame.parentFrame.id) : this._category;
    if (!parent) {
      console.warn(`No frame to route ${frame.url} to.`);
      return;
    }
    const element = new FrameTreeElement(this._viewArea, frame);
    this._treeElementForFrameId.set(frame.id, element);
    parent.appendChild(element);
    this._documentListed(frame.url);
  }

  /** The files that the frame keeps are announced again right afterwards. */
  private _frameNavigated(frame: ResourceTreeFrame): void {
    this._treeElementForFrameId.get(frame.id)?.frameNavigated();
    this._documentListed(frame.url);
  }

  private _frameDetached(frame: ResourceTreeFrame): void {
    const element = this._treeElementForFrameId.get(frame.id);
    this._treeElementForFrameId.delete(frame.id);
    element?.parent?.removeChild(element);
  }

  private _resourceAdded(resource: Resource): void {
    if (resource.isRedirect) return;
    this._treeElementForFrameId.get(resource.frameId)?.appendResource(resource);
  }

  /** Lights the frame in the page whose row holds the target, and no other. */
  pointAt(target: EventTarget | null): void {
    const row = treeElementOf(enclosingNodeOrSelfWithNodeName(target, 'li'));
    if (row === this._hoveredElement) return;
    this._hoveredElement?.setHovered(false);
    this._hoveredElement = row instanceof FrameTreeElement ? row : undefined;
    this._hoveredElement?.setHovered(true);
  }
}
