import { resourceTypes } from '../../network/resource-type.ts';
import type { UISourceCode } from '../../workspace/ui-source-code.ts';
import { CSSSourceFrame } from '../editor/css-source-frame.ts';
import { JavaScriptSourceFrame, type ScriptFrameDelegate } from '../editor/script/javascript-source-frame.ts';
import { UISourceCodeFrame } from '../editor/ui-source-code-frame.ts';

/** Of the kind that the file's type asks for. */
export function createSourceFrame(delegate: ScriptFrameDelegate, file: UISourceCode): UISourceCodeFrame {
  const frame = holdsScripts(file)
    ? new JavaScriptSourceFrame(delegate, file)
    : new (isStyleSheet(file) ? CSSSourceFrame : UISourceCodeFrame)(file);
  frame.setHighlighterType(file.highlighterType());
  return frame;
}

/** Whether the frame still serves, after a new name has perhaps given its file another type. */
export function frameSuits(frame: UISourceCodeFrame, file: UISourceCode): boolean {
  if (isStyleSheet(file)) return frame instanceof CSSSourceFrame;
  return frame instanceof JavaScriptSourceFrame === holdsScripts(file);
}

export function holdsScripts(file: UISourceCode): boolean {
  return file.contentType() === resourceTypes.Script || file.contentType() === resourceTypes.Document;
}

export function isStyleSheet(file: UISourceCode): boolean {
  return file.contentType() === resourceTypes.Stylesheet;
}
