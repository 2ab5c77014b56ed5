import {
  ObjectPropertyTreeElement,
  type PropertyRowConstructor,
} from '../../../objects/object-property-tree.ts';

/**
 * For trees that are built anew at every step of the debugger: a row opens by itself when the user had opened
 * the one of the same path. Its children come with that, so a remembered path opens level by level.
 */
export abstract class RememberingPropertyTreeElement extends ObjectPropertyTreeElement {
  /** The identifiers of the rows that are open. */
  protected abstract readonly _expandedProperties: Set<string>;

  protected get propertyIdentifier(): string {
    return this.propertyPath();
  }

  override onattach(): void {
    super.onattach();
    this._restoreExpansion();
  }

  override onexpand(): void {
    this._expandedProperties.add(this.propertyIdentifier);
  }

  /** A row also closes when it has nothing to show for a while, which is not the user's wish. */
  override oncollapse(): void {
    if (this.hasChildren) this._expandedProperties.delete(this.propertyIdentifier);
  }

  protected _restoreExpansion(): void {
    if (this.hasChildren && this._expandedProperties.has(this.propertyIdentifier)) this.expand();
  }
}

/** The rows of one section. Sections that share their memory are told apart by the prefix. */
export function rememberingRowClass(expandedProperties: Set<string>, prefix = ''): PropertyRowConstructor {
  return class extends RememberingPropertyTreeElement {
    protected readonly _expandedProperties = expandedProperties;

    protected override get propertyIdentifier(): string {
      return prefix + this.propertyPath();
    }
  };
}
