/** Of an image element: the size at which it is shown, and that of its picture. */
export const imageDimensions = `function() {
  return {
    offsetWidth: this.offsetWidth,
    offsetHeight: this.offsetHeight,
    naturalWidth: this.naturalWidth,
    naturalHeight: this.naturalHeight
  };
}`;

/** The object under the name "1", what it inherits from under "2", and so on. */
export const inheritanceChain = `function() {
  var chain = {};
  for (var object = this, level = 1; object; object = Object.getPrototypeOf(object)) chain[level++] = object;
  return chain;
}`;
