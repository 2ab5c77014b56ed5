/** Scripts find out whether there is a touch screen by looking for these handlers on window and document. */
export const touchHandlersScript = `(function() {
  var names = ["ontouchstart", "ontouchend", "ontouchmove", "ontouchcancel"];
  var holders = [Object.getPrototypeOf(window), Object.getPrototypeOf(document)];
  for (var i = 0; i < names.length; ++i) {
    for (var j = 0; j < holders.length; ++j) {
      if (names[i] in holders[j]) continue;
      Object.defineProperty(holders[j], names[i], { value: null, writable: true, configurable: true, enumerable: true });
    }
  }
})()`;
