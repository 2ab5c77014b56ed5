/** A place in the resource that holds a style sheet, from 0: a file of its own, or the document around it. */
export class CSSLocation {
  constructor(
    readonly url: string,
    readonly lineNumber: number,
    readonly columnNumber = 0,
  ) {}
}
