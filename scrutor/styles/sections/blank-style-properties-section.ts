/*
 * Shows a rule that does not exist yet, and turns the same object into an ordinary section once it
 * does. Being blank is not stored but read from the absence of a rule, so the overrides test for
 * it and fall back to the base class as soon as a rule has been taken. Committing the selector
 * asks the backend for the rule; acceptance fills the section in and moves the editor on, while
 * refusal takes it out of the pane.
 */
import type { CSSRule } from '../../css/records/css-rule.ts';
import { CSSStyleDeclaration } from '../../css/records/css-style-declaration.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { MoveDirection } from '../../ui/input/editing.ts';
import type { Linkifier } from '../../ui/link/linkifier.ts';
import type { SectionPane } from './section-pane.ts';
import { StylePropertiesSection } from './style-properties-section.ts';

/** A rule that the user is creating. When the backend has accepted its selector, it is a section like any other. */
export class BlankStylePropertiesSection extends StylePropertiesSection {
  constructor(pane: SectionPane, defaultSelectorText: string) {
    const style = CSSStyleDeclaration.parsePayload({});
    super(pane, { style, selectorText: defaultSelectorText, editable: true });
    this.element.classList.add('blank-section');
    this.titleElement.classList.add('styles-selector');
  }

  override get isBlank(): boolean {
    return !this.rule;
  }

  override expand(): void {
    if (!this.isBlank) super.expand();
  }

  override _createRuleOriginNode(linkifier: Linkifier): Node | string {
    return this.isBlank ? UIString('via scrutor') : super._createRuleOriginNode(linkifier);
  }

  protected override editingSelectorCommitted(
    newText: string,
    oldText: string,
    direction: MoveDirection,
  ): void {
    // From here on unchanged text is sent as well, unlike in the base class: the default selector
    // has no rule behind it until the backend has made one.
    if (!this.isBlank) {
      super.editingSelectorCommitted(newText, oldText, direction);
      return;
    }
    const endChange = this.beginChange();
    let nextMove = direction;
    const accept = (rule: CSSRule) => {
      // Has to come before the move, since `editNewProperty` does nothing while the section is
      // blank.
      this.makeNormal(rule);
      this._moveEditorFromSelector(nextMove);
      endChange();
      this.pane.requestOrder();
    };
    const refuse = () => {
      // No rule has been taken at this point, so this removes the section.
      this.editingSelectorCancelled();
      endChange();
    };
    // Needs the change begun above, because `keepKeysForMove` returns at once when the section is
    // settled.
    this.keepKeysForMove(direction, () => {
      nextMove = '';
    });
    Velsor.cssModel.addRule(this.pane.node?.id ?? 0, newText, accept, refuse);
  }

  protected override editingSelectorCancelled(): void {
    if (this.isBlank) this.pane.removeSection(this);
    else super.editingSelectorCancelled();
  }

  private makeNormal(rule: CSSRule): void {
    this.element.classList.remove('blank-section');
    this._takeRule(rule);
    // Works only after `_takeRule`, as `expand` is ignored without a rule.
    this.expand();
  }
}
