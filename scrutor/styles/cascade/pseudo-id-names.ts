/*
 * Builds, once on load, a table in which a name's position is its number, so inserting, dropping
 * or reordering a name shifts those after it.
 */
import { vendorPrefix } from '../../css/css-metadata.ts';

/**
 * The empty strings keep places 0 and 6 taken: "before" stays at 3, and the first engine name
 * lands at 7.
 */
const standardNames = ['', 'first-line', 'first-letter', 'before', 'after', 'selection', ''];

/**
 * Without the trim, the leading line break would make split yield an empty first name and push the
 * rest up by one.
 */
const engineNames = `
  scrollbar file-upload-button input-placeholder slider-thumb search-cancel-button search-decoration
  search-results-decoration search-results-button media-controls-panel media-controls-play-button
  media-controls-mute-button media-controls-timeline media-controls-timeline-container
  media-controls-volume-slider media-controls-volume-slider-container media-controls-current-time-display
  media-controls-time-remaining-display media-controls-seek-back-button media-controls-seek-forward-button
  media-controls-fullscreen-button media-controls-rewind-button media-controls-return-to-realtime-button
  media-controls-toggle-closed-captions-button media-controls-status-display scrollbar-thumb scrollbar-button
  scrollbar-track scrollbar-track-piece scrollbar-corner resizer inner-spin-button outer-spin-button`
  .trim()
  .split(/\s+/);

/** The pseudo elements by the backend's number for them. Two numbers have no name. */
export const PseudoIdNames: readonly string[] = [
  ...standardNames,
  ...engineNames.map(name => vendorPrefix + name),
];
