export const hidingStyleId = '__velsor-hide-shortcut-style__';

export const hidingRules = [
  '.__velsor-hide-shortcut__, .__velsor-hide-shortcut__ * { visibility: hidden !important; }',
  '.__velsor-hidebefore-shortcut__::before { visibility: hidden !important; }',
  '.__velsor-hideafter-shortcut__::after { visibility: hidden !important; }',
].join(' ');

/** Hides the element or one of its pseudo elements, or shows it again. The style element stays in the page. */
export const toggleHidden = `function(pseudoType) {
  this.classList.toggle("__velsor-hide" + (pseudoType || "") + "-shortcut__");
  if (!this.classList.length) this.removeAttribute("class");
  var page = this.ownerDocument;
  if (page.head.querySelector("style#${hidingStyleId}")) return;
  var style = page.createElement("style");
  style.id = "${hidingStyleId}";
  style.type = "text/css";
  style.textContent = "${hidingRules}";
  page.head.appendChild(style);
}`;

export const scrollIntoView = `function() {
  if (this.scrollIntoViewIfNeeded) this.scrollIntoViewIfNeeded(true);
  else this.scrollIntoView({ block: "center" });
}`;
