import { UIString } from '../../foundation/text/ui-string.ts';
import { DebuggerAgent } from '../../protocol/agents.ts';
import type { ObjectHandle } from '../../runtime/object-handle.ts';
import { RemoteObject, type RemoteObjectPayload } from '../../runtime/remote-object.ts';
import { compareProperties, RemoteObjectProperty } from '../../runtime/remote-object-property.ts';
import { ScopeRemoteObject } from '../../runtime/scope-remote-object.ts';
import { TreeElement } from '../../ui/tree/tree-element.ts';
import type { TreeNode } from '../../ui/tree/tree-node.ts';
import { bucketThreshold } from './array-functions.ts';
import { populateArray } from './array-grouping.ts';
import type { PropertyRowConstructor } from './object-property-tree.ts';
import { beginLoad, sectionOf } from './row-loading.ts';

type TreeProperty = RemoteObjectProperty<ObjectHandle>;

/** Gives a row the properties of a value, unless it has them and needs no new ones. */
export function populate(row: TreeElement, value: ObjectHandle): void {
  if (row.children.length && !row.shouldRefreshChildren) return;
  if (value.arrayLength() > bucketThreshold) {
    row.removeChildren();
    populateArray(row, value);
    return;
  }
  const isWanted = beginLoad(row);
  RemoteObject.loadFromObjectPerProto(value, (properties, internalProperties) => {
    if (!isWanted()) return;
    row.removeChildren();
    if (!properties) return;
    const { treeElementConstructor, skipProto } = sectionOf(row);
    populateWithProperties(
      row,
      properties,
      internalProperties,
      treeElementConstructor,
      compareProperties,
      skipProto,
      value,
    );
  });
}

/** Appends rows; the value is the object that the properties belong to. */
export function populateWithProperties(
  node: TreeNode,
  properties: TreeProperty[],
  internalProperties: TreeProperty[] | null | undefined,
  treeElementConstructor: PropertyRowConstructor,
  comparator: (a: TreeProperty, b: TreeProperty) => number,
  skipProto: boolean,
  value: ObjectHandle | null,
): void {
  const append = (property: TreeProperty) => {
    property.parentObject = value;
    node.appendChild(new treeElementConstructor(property));
  };
  for (const property of properties.toSorted(comparator)) {
    if (skipProto && property.name === '__proto__') continue;
    for (const row of rowsOf(property)) append(row);
  }
  // A bound function has no scopes of its own.
  const isBound = internalProperties?.some(property => property.name === '[[TargetFunction]]');
  if (value instanceof RemoteObject && value.type === 'function' && !isBound) {
    node.appendChild(new FunctionScopeMainTreeElement(value));
  }
  for (const property of internalProperties ?? []) append(property);
}

/** An accessor shows what it reads; the object's own accessors show their functions, too. */
function* rowsOf(property: TreeProperty): Generator<TreeProperty> {
  const { name, getter, setter, isOwn } = property;
  if (!property.isAccessorProperty() || (getter && name !== '__proto__')) yield property;
  if (!isOwn) return;
  if (getter) yield RemoteObjectProperty.fromScopeValue(`get ${name}`, getter);
  if (setter) yield RemoteObjectProperty.fromScopeValue(`set ${name}`, setter);
}

interface FunctionDetails {
  scopeChain?: { type: string; object: RemoteObjectPayload }[];
}

/** The scopes that a function sees. */
export class FunctionScopeMainTreeElement extends TreeElement {
  constructor(private readonly _function: RemoteObject) {
    super('<function scope>', undefined, true);
    this.toggleOnClick = true;
    this.selectable = false;
  }

  override onpopulate(): void {
    if (this.children.length && !this.shouldRefreshChildren) return;
    const functionId = this._function.objectId!;
    const isWanted = beginLoad(this);
    DebuggerAgent.getFunctionDetails(functionId, (error, details: FunctionDetails) => {
      if (error) {
        console.error(error);
        return;
      }
      if (!isWanted()) return;
      this.removeChildren();
      details.scopeChain?.forEach(({ type, object }, number) => {
        const row = this._createScopeRow(type, object, { number, functionId });
        if (row) this.appendChild(row);
      });
    });
  }

  private _createScopeRow(
    type: string,
    object: RemoteObjectPayload,
    scopeRef: { number: number; functionId: string },
  ): TreeElement | undefined {
    const { Local, Closure, Catch, With, Global } = DebuggerAgent.ScopeType;
    const variables = (title: string) =>
      new ScopeTreeElement(title, ScopeRemoteObject.fromPayload(object, scopeRef));
    const properties = (title: string) =>
      new (sectionOf(this).treeElementConstructor)(
        RemoteObjectProperty.fromScopeValue(title, RemoteObject.fromPayload(object)),
      );
    switch (type) {
      case Local:
        return variables(UIString('Local'));
      case Closure:
        return variables(UIString('Closure'));
      case Catch:
        return variables(UIString('Catch'));
      case With:
        return properties(UIString('With Block'));
      case Global:
        return properties(UIString('Global'));
    }
    console.error(`Unknown scope type: ${type}`);
    return undefined;
  }
}

/** The variables of one scope, which can be edited like properties. */
export class ScopeTreeElement extends TreeElement {
  constructor(
    title: string,
    private readonly _scope: RemoteObject,
  ) {
    super(title, undefined, true);
    this.toggleOnClick = true;
    this.selectable = false;
  }

  override onpopulate(): void {
    populate(this, this._scope);
  }
}
