import { EditorView } from '@codemirror/view';

/**
 * What is dragged out into another field stays in the text as well. The browser would move it, as between any two
 * fields: a name that goes into the console would be missing in the source. Dragging within the text still moves.
 */
export const keepWhatIsDraggedOut = EditorView.domEventHandlers({
  beforeinput: ({ inputType }) => inputType === 'deleteByDrag',
});
