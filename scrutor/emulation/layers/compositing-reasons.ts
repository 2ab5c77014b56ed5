/** What the backend's keys mean, as formats for `UIString`. */
export const CompositingReasonDetail = new Map(
  Object.entries({
    transform3D: 'Composition due to association with an element with a CSS 3D transform.',
    video: 'Composition due to association with a <video> element.',
    canvas: 'Composition due to the element being a <canvas> element.',
    plugin: 'Composition due to association with a plugin.',
    iFrame: 'Composition due to association with an <iframe> element.',
    backfaceVisibilityHidden:
      'Composition due to association with an element with a "backface-visibility: hidden" style.',
    animation: 'Composition due to association with an animated element.',
    filters: 'Composition due to association with an element with CSS filters applied.',
    positionFixed: 'Composition due to association with an element with a "position: fixed" style.',
    positionSticky: 'Composition due to association with an element with a "position: sticky" style.',
    overflowScrollingTouch:
      'Composition due to association with an element with a "overflow-scrolling: touch" style.',
    blending: 'Composition due to association with an element that has blend mode other than "normal".',
    assumedOverlap:
      'Composition due to association with an element that may overlap other composited elements.',
    overlap: 'Composition due to association with an element overlapping other composited elements.',
    negativeZIndexChildren:
      'Composition due to association with an element with descendants that have a negative z-index.',
    transformWithCompositedDescendants:
      'Composition due to association with an element with composited descendants.',
    opacityWithCompositedDescendants:
      'Composition due to association with an element with opacity applied and composited descendants.',
    maskWithCompositedDescendants:
      'Composition due to association with a masked element and composited descendants.',
    reflectionWithCompositedDescendants:
      'Composition due to association with an element with a reflection and composited descendants.',
    filterWithCompositedDescendants:
      'Composition due to association with an element with CSS filters applied and composited descendants.',
    blendingWithCompositedDescendants:
      'Composition due to association with an element with CSS blending applied and composited descendants.',
    clipsCompositingDescendants:
      'Composition due to association with an element clipping compositing descendants.',
    perspective: 'Composition due to association with an element with perspective applied.',
    preserve3D: 'Composition due to association with an element with a "transform-style: preserve-3d" style.',
    root: 'Root layer.',
    layerForClip: 'Layer for clip.',
    layerForScrollbar: 'Layer for scrollbar.',
    layerForScrollingContainer: 'Layer for scrolling container.',
    layerForForeground: 'Layer for foreground.',
    layerForBackground: 'Layer for background.',
    layerForMask: 'Layer for mask.',
    layerForVideoOverlay: 'Layer for video overlay.',
  }),
);
