/*
 * Fills the rows of an object tree with their children when they are opened. A value goes in
 * through populate, which hands long arrays to the bucketing code and loads the properties of all
 * others. What arrives goes on to populateWithProperties, which sorts it, adds rows for accessor
 * functions, and appends either groups or single rows. A function gets a row for its scopes as
 * well, and the scope rows built there come back to populate. Loading and drawing are both spread
 * over time, so each step that resumes later first asks whether the node still wants its result.
 */
import { UIString } from '../foundation/text/ui-string.ts';
import { runInSlices } from '../host/slices.ts';
import { DebuggerAgent } from '../protocol/agents.ts';
import { loadFunctionDetails } from '../runtime/objects/function-details.ts';
import { LocalJSONObject } from '../runtime/objects/local-json-object.ts';
import type { ObjectHandle } from '../runtime/objects/object-handle.ts';
import { RemoteObject } from '../runtime/objects/remote-object.ts';
import { compareProperties, RemoteObjectProperty } from '../runtime/objects/remote-object-property.ts';
import type { RemoteObjectPayload } from '../runtime/objects/remote-payload.ts';
import { ScopeRemoteObject } from '../runtime/objects/scope-remote-object.ts';
import { TreeElement } from '../ui/tree/tree-element.ts';
import type { TreeNode } from '../ui/tree/tree-node.ts';
import { bucketThreshold } from './array-functions.ts';
import { populateArray } from './array-grouping.ts';
import type { PropertyRowConstructor } from './object-property-tree.ts';
import {
  beginLoad,
  LoadedTreeElement,
  type PropertyGroup,
  sectionOf,
  showUnreadable,
} from './row-loading.ts';

type TreeProperty = RemoteObjectProperty<ObjectHandle>;

/** A body may be a table by id with any number of members, and a thousand rows take 40 ms to draw. */
const membersAtOnce = 1000;

/** Gives a row the properties of a value, unless it has them and needs no new ones. */
export function populate(row: TreeElement, value: ObjectHandle): void {
  // Opening a filled row again costs no request; shouldRefreshChildren is what forces one.
  if (row.children.length && !row.shouldRefreshChildren) return;
  if (value.arrayLength() > bucketThreshold) {
    row.removeChildren();
    populateArray(row, value);
    return;
  }
  const isWanted = beginLoad(row);
  RemoteObject.loadFromObjectPerProto(value, (properties, internalProperties) => {
    // This has to come before sectionOf, which reads the section through treeOutline and would
    // throw for a row that has left its tree.
    if (!isWanted()) return;
    if (!properties) {
      showUnreadable(row);
      return;
    }
    // The old children go only now that the new ones are here, so a refreshed row is not empty
    // while it waits.
    row.removeChildren();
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

/** Rows to draw before the clock is read. */
const rowsAtOnce = 100;

/**
 * Appends rows, thousands of them in slices, unless others are asked for meanwhile. The value is the object that the
 * properties belong to.
 */
export function populateWithProperties(
  node: TreeNode,
  properties: TreeProperty[],
  internalProperties: TreeProperty[] | null | undefined,
  treeElementConstructor: PropertyRowConstructor,
  comparator: (a: TreeProperty, b: TreeProperty) => number,
  skipProto: boolean,
  value: ObjectHandle | null,
): void {
  const createRow = (property: TreeProperty) => {
    // Set before the row is built, so that its constructor already finds the owner. The get and
    // set rows made by rowsOf receive it here, too.
    property.parentObject = value;
    return new treeElementConstructor(property);
  };
  // Sorting comes before rowsOf, which keeps "get size" and "set size" right below "size" instead
  // of among the names with g and s. The caller's array keeps its order.
  const rows = properties
    .toSorted(comparator)
    .filter(({ name }) => !skipProto || name !== '__proto__')
    .flatMap(rowsOf);
  // With 2500 rows this makes three groups, of 1000, 1000 and 500; exactly 1000 rows are still
  // drawn one by one.
  if (value instanceof LocalJSONObject && rows.length > membersAtOnce) {
    for (let first = 0; first < rows.length; first += membersAtOnce)
      node.appendChild(new MemberGroupTreeElement(rows.slice(first, first + membersAtOnce), createRow));
    return;
  }
  // Starting a load here outdates the slices of an earlier call that are still being drawn into
  // the same node, so the two cannot mix their rows. It outdates the check in populate as well,
  // which has done its work by then.
  const isWanted = beginLoad(node);
  runInSlices(appendRows());

  function* appendRows(): Generator<void> {
    for (const [index, property] of rows.entries()) {
      node.appendChild(createRow(property));
      // Of 250 rows, the generator pauses after the 100th and the 200th, and the last 50 run
      // through to the end. Only a pause lets other code in, so the check is needed only after
      // one.
      if ((index + 1) % rowsAtOnce) continue;
      yield;
      if (!isWanted()) return;
    }
    // A bound function has no scopes of its own.
    const isBound = internalProperties?.some(property => property.name === '[[TargetFunction]]');
    if (value instanceof RemoteObject && value.type === 'function' && !isBound) {
      node.appendChild(new FunctionScopeMainTreeElement(value));
    }
    // Internal properties come last, in the order they arrived, without sorting or accessor rows.
    for (const property of internalProperties ?? []) node.appendChild(createRow(property));
  }
}

/** An accessor shows what it reads; the object's own accessors show their functions, too. */
function rowsOf(property: TreeProperty): TreeProperty[] {
  if (!property.isAccessorProperty()) return [property];
  const { name, getter, setter, isOwn } = property;
  // An own accessor "size" with both functions gives "size", "get size" and "set size"; an
  // inherited one gives "size" alone. Without a getter there is nothing to read, so just the
  // setter of an own accessor is shown.
  const rows = getter && name !== '__proto__' ? [property] : [];
  if (isOwn && getter) rows.push(RemoteObjectProperty.fromScopeValue(`get ${name}`, getter));
  if (isOwn && setter) rows.push(RemoteObjectProperty.fromScopeValue(`set ${name}`, setter));
  return rows;
}

/** A stretch of the members of a large JSON object, which get their rows when it is opened. */
class MemberGroupTreeElement extends TreeElement implements PropertyGroup {
  constructor(
    private readonly _members: TreeProperty[],
    private readonly _createRow: (property: TreeProperty) => TreeElement,
  ) {
    // Needs at least one member. The members come sorted, so the first and last name tell the
    // range of the group.
    super(`[${_members[0].name} … ${_members.at(-1)!.name}]`, undefined, true);
    this.toggleOnClick = true;
    this.selectable = false;
  }

  holds(name: string): boolean {
    // Looks at the members and not at the rows, so that it also answers for a group that was never
    // opened.
    return this._members.some(member => member.name === name);
  }

  override onpopulate(): void {
    // The members are at hand and do not change, so one filling is enough and no load has to be
    // begun.
    if (this.children.length) return;
    for (const member of this._members) this.appendChild(this._createRow(member));
  }

  override onattach(): void {
    this.listItemElement!.classList.add('name');
  }
}

/** The scopes that a function sees. */
export class FunctionScopeMainTreeElement extends LoadedTreeElement {
  constructor(private readonly _function: RemoteObject) {
    super('<function scope>', undefined, true);
    this.toggleOnClick = true;
    this.selectable = false;
  }

  override onpopulate(): void {
    // A row closed before its scopes came, or while it showed the unreadable note, has
    // shouldRefreshChildren set by LoadedTreeElement and asks again here.
    if (this.children.length && !this.shouldRefreshChildren) return;
    const functionId = this._function.objectId!;
    const isWanted = beginLoad(this);
    loadFunctionDetails(this._function, details => {
      if (!isWanted()) return;
      if (!details) {
        showUnreadable(this);
        return;
      }
      this.removeChildren();
      details.scopeChain.forEach(({ type, object }, number) => {
        // The number is the place in the whole scope chain. A scope that gets no row still counts,
        // so the numbers of those after it stay right.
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
    // These scopes carry the function's id and their number along, which says whose variables they
    // are. With and Global scopes are shown as plain objects instead, in the section's own kind of
    // property row.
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
    // A scope of another type is left out, and the rest of the chain is still shown.
    console.error(`Unknown scope type: ${type}`);
    return undefined;
  }
}

/** The variables of one scope, which can be edited like properties. */
export class ScopeTreeElement extends LoadedTreeElement {
  constructor(
    title: string,
    private readonly _scope: RemoteObject,
  ) {
    super(title, undefined, true);
    this.toggleOnClick = true;
    this.selectable = false;
  }

  override onpopulate(): void {
    // The check for children that are already there is made in populate, so none is needed here.
    populate(this, this._scope);
  }
}
