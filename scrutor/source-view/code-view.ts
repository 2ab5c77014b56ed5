export type CodeView = Pick<typeof import('./frame/resource-source-frame.ts'), 'ResourceSourceFrame'>;

let codeView: CodeView | undefined;
let loading: Promise<CodeView> | undefined;

/**
 * The code view stands on a library as large as the rest of the front-end, so it comes after the first panel.
 * A load that failed is tried again at the next call.
 */
export function loadCodeView(): Promise<CodeView> {
  loading ??= load().catch(error => {
    loading = undefined;
    throw error;
  });
  return loading;
}

async function load(): Promise<CodeView> {
  const [frame, editor] = await Promise.all([
    import('./frame/resource-source-frame.ts'),
    import('./editor/multiline-editor.ts'),
  ]);
  editor.installMultilineEditor();
  codeView = frame;
  return frame;
}

/** Calls back at once when the code view is there, else when it has come or could not be had. */
export function withCodeView(callback: (codeView: CodeView | undefined) => void): void {
  if (codeView) callback(codeView);
  else loadCodeView().then(callback, () => callback(undefined));
}
