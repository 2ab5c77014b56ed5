/*
 * Turns a highlight mode into a config and passes highlight requests on to the backend. A caller
 * builds the config with `buildHighlightConfig` and hands it to a `DOMNodeHighlighter`, whose
 * default implementation forwards it to `DOMAgent`. The highlighter itself keeps no state, so each
 * call must bring its full config.
 */
import { highlightColors, type ProtocolRGBA } from '../foundation/page/highlight-colors.ts';
import { settings } from '../foundation/settings/settings.ts';
import { DOMAgent } from '../protocol/agents.ts';

/** Which of a node's boxes are painted. */
export type HighlightMode = 'all' | 'content' | 'padding' | 'border' | 'margin';

export interface HighlightConfig {
  /** The label with the node's name and size. */
  showInfo: boolean;
  showRulers: boolean;
  contentColor?: ProtocolRGBA;
  paddingColor?: ProtocolRGBA;
  borderColor?: ProtocolRGBA;
  marginColor?: ProtocolRGBA;
  eventTargetColor?: ProtocolRGBA;
}

/** Whoever paints over the page: the backend, or a view that mirrors the page. */
export interface DOMNodeHighlighter {
  /** The node id 0 without an object id removes the highlight. */
  highlightDOMNode(nodeId: number, config: HighlightConfig, objectId?: string): void;
  setInspectModeEnabled(
    enabled: boolean,
    inspectShadowDOM: boolean,
    config: HighlightConfig,
    callback?: (error: string | null) => void,
  ): void;
}

export class DefaultDOMNodeHighlighter implements DOMNodeHighlighter {
  highlightDOMNode(nodeId: number, config: HighlightConfig, objectId?: string): void {
    // The object id wins: a node id given beside it is dropped. So (0, config, 'x') highlights,
    // while (0, config) hides and ignores the config.
    if (objectId) DOMAgent.highlightNode(config, undefined, objectId);
    else if (nodeId) DOMAgent.highlightNode(config, nodeId);
    else DOMAgent.hideHighlight();
  }

  setInspectModeEnabled(
    enabled: boolean,
    inspectShadowDOM: boolean,
    config: HighlightConfig,
    callback?: (error: string | null) => void,
  ): void {
    DOMAgent.setInspectModeEnabled(enabled, inspectShadowDOM, config, callback);
  }
}

export function buildHighlightConfig(mode: HighlightMode): HighlightConfig {
  const { Content, Padding, Border, Margin, EventTarget } = highlightColors;
  const isAll = mode === 'all';
  // The rulers setting is read at each call, so a config built earlier does not follow a later
  // change.
  const config: HighlightConfig = { showInfo: isAll, showRulers: settings.showMetricsRulers.get() };
  // A colour that the mode does not select stays absent: 'padding' sets `paddingColor` alone,
  // 'all' sets all five.
  if (isAll || mode === 'content') config.contentColor = Content;
  if (isAll || mode === 'padding') config.paddingColor = Padding;
  if (isAll || mode === 'border') config.borderColor = Border;
  if (isAll || mode === 'margin') config.marginColor = Margin;
  // No single-box mode selects this colour.
  if (isAll) config.eventTargetColor = EventTarget;
  return config;
}
