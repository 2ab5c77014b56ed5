import { Piece } from '../foundation/piece.ts';

export type CodeView = Pick<typeof import('./frame/resource-source-frame.ts'), 'ResourceSourceFrame'>;

/** The code view stands on a library as large as the first load, so it comes after the first panel. */
export const codeViewPiece = new Piece<CodeView>(async () => {
  const [frame, editor] = await Promise.all([
    import('./frame/resource-source-frame.ts'),
    import('./editor/multiline-editor.ts'),
  ]);
  editor.installMultilineEditor();
  return frame;
});
