/** A colour as the protocol takes it. */
export interface ProtocolRGBA {
  r: number;
  g: number;
  b: number;
  a?: number;
}

/** What the backend paints over the inspected page with. */
export const highlightColors = {
  Content: { r: 111, g: 168, b: 220, a: 0.66 },
  ContentLight: { r: 111, g: 168, b: 220, a: 0.5 },
  ContentOutline: { r: 9, g: 83, b: 148 },
  Padding: { r: 147, g: 196, b: 125, a: 0.55 },
  PaddingLight: { r: 147, g: 196, b: 125, a: 0.4 },
  Border: { r: 255, g: 229, b: 153, a: 0.66 },
  BorderLight: { r: 255, g: 229, b: 153, a: 0.5 },
  Margin: { r: 246, g: 178, b: 107, a: 0.66 },
  MarginLight: { r: 246, g: 178, b: 107, a: 0.5 },
  EventTarget: { r: 255, g: 196, b: 196, a: 0.66 },
} satisfies Record<string, ProtocolRGBA>;
