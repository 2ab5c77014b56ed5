/**
 * Changes wait this long for others, in milliseconds: a burst of events costs one refresh. Only a change that finds
 * nothing drawn for as long is drawn at once. Who waits until the list has come to rest counts on it.
 */
export const refreshDelay = 500;

/** The pause between two drawings while more slices are to come, in milliseconds: drawing takes as long as a slice. */
export const drawingPause = 250;
