/** The package has types, but its table of exports hides them. */
declare module '@bramus/specificity' {
  import type { CssNode } from 'css-tree';

  export default class Specificity {
    static calculateForAST(selector: CssNode): { a: number; b: number; c: number };
  }
}
