declare module '../../foundation/velsor.ts' {
  interface VelsorNamespace {
    /** The code view's editor, without its surroundings. Until it is there, a plain text field serves. */
    createMultilineEditor?: (parent: Element, options: MultilineOptions) => MultilineEditor;
  }
}

export interface MultilineOptions {
  /** The text to begin with. */
  initialValue: string;
  /** The MIME type whose highlighting fits. */
  mode: string;
  /** A style class for the editor. */
  theme: string;
  lineWrapping: boolean;
  /** Whether a new line is indented as its surroundings ask. */
  smartIndent: boolean;
}

/** Keeps its caret in view by itself. It is created with the focus. */
export interface MultilineEditor {
  /** The outermost element. */
  readonly element: HTMLElement;
  text(): string;
  setText(text: string): void;
  /** To be called when the element's size was changed from outside. */
  refresh(): void;
}

/** The last child of `parent`, holding the text and the focus. */
export function createTextArea(parent: Element, options: MultilineOptions): MultilineEditor {
  const element = document.createElement('textarea');
  element.className = options.theme;
  element.wrap = options.lineWrapping ? 'soft' : 'off';
  element.value = options.initialValue;
  parent.append(element);
  element.focus();
  // Where the code view has it.
  element.setSelectionRange(0, 0);
  return {
    element,
    text: () => element.value,
    setText: text => {
      element.value = text;
    },
    refresh: () => {},
  };
}
