/** Names everything that the object has and inherits; primitives have no handle and are named by their type. */
export const collectNames = `function(type) {
  var object = this;
  if (type === "string") object = new String("");
  if (type === "number") object = new Number(0);
  if (type === "boolean") object = new Boolean(false);
  var names = Object.create(null);
  for (; object; object = Object.getPrototypeOf(object)) {
    try {
      Object.getOwnPropertyNames(object).forEach(function(name) { names[name] = true; });
    } catch (e) {}
  }
  return names;
}`;
