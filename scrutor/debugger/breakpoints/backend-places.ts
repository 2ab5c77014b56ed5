import { UIString } from '../../foundation/text/ui-string.ts';
import { Velsor } from '../../foundation/velsor.ts';
import { DebuggerLocation } from '../debugger-location.ts';
import type { DebuggerModel } from '../debugger-model.ts';

/** In ms. A page that is busy takes its breakpoints late. */
const longestWait = 30_000;

/** Who wants the page to stop somewhere. */
export interface PlaceOwner {
  condition(): string;
  _didSet(locations: DebuggerLocation[]): void;
  _didRefuse(reason: string): void;
  /** In a script that has come later. */
  _didResolve(location: DebuggerLocation): void;
}

/**
 * What the backend holds. It takes one breakpoint for a place of the code, and names it in its reply: until then that
 * can neither be removed nor changed. So each place waits for its reply, and then sends what is wanted by that time.
 */
export class BackendPlaces {
  private readonly _places = new Map<string, Place>();
  private readonly _placeOf = new Map<PlaceOwner, Place>();
  private readonly _unsettled = new Set<Place>();
  /** The key of the place that had the id first. It names no other one, however late it is heard. */
  private readonly _keyForId = new Map<string, string>();
  /** Their removal has not been answered yet: an event that names one is older than that. */
  private readonly _leavingIds = new Set<string>();

  constructor(private readonly _model: DebuggerModel) {
    _model.addEventListener('BreakpointResolved', ({ data: { breakpointId, location } }) => {
      const place = this._named(breakpointId, location);
      for (const owner of place?.owners ?? []) owner._didResolve(location);
    });
    _model.addEventListener('DebuggerPaused', ({ data: { breakpointIds, callFrames } }) => {
      if (callFrames.length) for (const id of breakpointIds) this._named(id, callFrames[0].location);
    });
    _model.addEventListener('GlobalObjectCleared', () => {
      for (const place of this._places.values()) {
        place.isOfFormerPage = true;
        // It has gone with its script.
        if (!place.url) this._forget(place);
      }
    });
  }

  /**
   * Nothing is sent before `settle`. With `isRenewed` it is set again though nothing has changed: the code there is
   * another one. Answers whether it is to be set there.
   */
  claim(owner: PlaceOwner, location: DebuggerLocation | URLLocation, isRenewed = false): boolean {
    const found = this._placeAt(location);
    const isMoved = found !== this._placeOf.get(owner);
    if (isMoved) this.release(owner);
    if (found.isOfFormerPage) {
      // Who had it then has another one by now, or will claim one when its file is there.
      for (const other of found.owners) if (other !== owner) this.release(other);
      found.isOfFormerPage = false;
    }
    found.owners.add(owner);
    // Only a reply tells the newcomer where the backend has put it.
    found.isRenewed ||= isRenewed || (isMoved && found.id !== undefined);
    this._placeOf.set(owner, found);
    this._unsettled.add(found);
    return isMoved || isRenewed;
  }

  release(owner: PlaceOwner): void {
    const place = this._placeOf.get(owner);
    if (!place) return;
    this._placeOf.delete(owner);
    place.owners.delete(owner);
    this._unsettled.add(place);
  }

  conditionChanged(owner: PlaceOwner): void {
    const place = this._placeOf.get(owner);
    if (place) this._unsettled.add(place);
  }

  /** Whether the backend has taken it, and has not said where yet. */
  isAsked(owner: PlaceOwner): boolean {
    return this._placeOf.get(owner)?.isAsked ?? false;
  }

  /** Whether it is where its code was before the page was loaded anew. */
  isOutdated(owner: PlaceOwner): boolean {
    return this._placeOf.get(owner)?.isOfFormerPage ?? false;
  }

  settle(): void {
    const places = [...this._unsettled];
    this._unsettled.clear();
    for (const place of places) this._settle(place);
  }

  ids(): string[] {
    return [...this._places.values()].flatMap(({ id }) => id ?? []);
  }

  private _placeAt(location: DebuggerLocation | URLLocation): Place {
    const { lineNumber, columnNumber } = location;
    const scriptId = 'scriptId' in location ? location.scriptId : '';
    const url = 'url' in location ? location.url : (this._model.scriptForId(scriptId)?.sourceURL ?? '');
    const key = `${url || scriptId}:${lineNumber}:${columnNumber}`;
    const place = this._places.get(key) ?? new Place(key, url, scriptId, lineNumber, columnNumber);
    this._places.set(key, place);
    return place;
  }

  private _settle(place: Place): void {
    const condition = place.wantedCondition();
    // What is no longer wanted can only be removed by its id, however late that comes.
    if (place.isAsked && !(place.isOverdue && condition !== undefined)) {
      place.isWishedAgain = true;
      return;
    }
    const isOther = place.isRenewed || condition !== place.condition;
    const { id } = place;
    if (id !== undefined && isOther) {
      this._leavingIds.add(id);
      this._model.removeBreakpoint(id, error => {
        this._leavingIds.delete(id);
        if (error) Velsor.showErrorMessage(UIString('The breakpoint could not be removed: %s', error));
      });
      place.id = undefined;
    }
    place.isRenewed = false;
    place.condition = condition;
    if (condition === undefined) this._places.delete(place.key);
    else if (place.id === undefined) this._ask(place, condition);
  }

  private _ask(place: Place, condition: string): void {
    const request = {};
    place.request = request;
    place.isAsked = true;
    place.isOverdue = place.isWishedAgain = false;
    const timer = setTimeout(() => {
      if (place.request !== request) return;
      place.isOverdue = true;
      if (place.isWishedAgain) this._settle(place);
    }, longestWait);
    const { url, lineNumber, columnNumber, scriptId } = place;
    const reply = (id: string | null, locations: DebuggerLocation[], refusal: string) => {
      clearTimeout(timer);
      if (place.request === request) this._take(place, id, locations, refusal);
      else if (id && id !== place.lastId) this._model.removeBreakpoint(id);
    };
    if (url) this._model.setBreakpointByURL(url, lineNumber, columnNumber, condition, reply);
    else
      this._model.setBreakpointBySourceId(
        new DebuggerLocation(scriptId, lineNumber, columnNumber),
        condition,
        reply,
      );
  }

  private _take(place: Place, id: string | null, locations: DebuggerLocation[], refusal: string): void {
    place.request = undefined;
    place.isAsked = false;
    const isWanted = !place.isRenewed && place.condition === place.wantedCondition();
    if (id) {
      place.id = place.lastId = id;
      this._keyForId.set(id, place.key);
    } else place.condition = undefined;
    if (!isWanted) {
      this._settle(place);
      return;
    }
    for (const owner of [...place.owners]) {
      if (id) owner._didSet(locations);
      else {
        this.release(owner);
        owner._didRefuse(refusal);
      }
    }
    this.settle();
  }

  /**
   * A pause or a new script tells the id, too. Where the reply was lost, it belongs to what was asked for last before
   * that position.
   */
  private _named(id: string, location: DebuggerLocation): Place | undefined {
    const places = [...this._places.values()];
    const known = places.find(place => place.id === id);
    if (known || this._leavingIds.has(id)) return known;
    const { scriptId, lineNumber, columnNumber } = location;
    const url = this._model.scriptForId(scriptId)?.sourceURL;
    const formerKey = this._keyForId.get(id);
    const asked = places.filter(
      place =>
        place.isAsked &&
        (formerKey ?? place.key) === place.key &&
        (url ? place.url === url : place.scriptId === scriptId) &&
        place.isBefore(lineNumber, columnNumber),
    );
    const nearest = asked.sort((a, b) => (a.isBefore(b.lineNumber, b.columnNumber) ? 1 : -1))[0];
    if (nearest) this._take(nearest, id, [location], '');
    return undefined;
  }

  private _forget(place: Place): void {
    this._places.delete(place.key);
    place.id = place.request = undefined;
    for (const owner of place.owners) this.release(owner);
  }
}

/** For an address that has no script yet. */
export interface URLLocation {
  url: string;
  lineNumber: number;
  columnNumber: number;
}

class Place {
  readonly owners = new Set<PlaceOwner>();
  /** While it is set. */
  id: string | undefined;
  /** Also when it is no longer set: a backend may give it again to the next one at the place. */
  lastId: string | undefined;
  /** What is set or on its way. */
  condition: string | undefined;
  isAsked = false;
  /** Asked so long ago that a new wish waits no longer for the reply. */
  isOverdue = false;
  /** Since it was asked for last, also when the wish is the same: the phone may never have heard of it. */
  isWishedAgain = false;
  /** The latest. */
  request: object | undefined;
  isRenewed = false;
  isOfFormerPage = false;

  /** The script's id counts where that has no address. */
  constructor(
    readonly key: string,
    readonly url: string,
    readonly scriptId: string,
    readonly lineNumber: number,
    readonly columnNumber: number,
  ) {}

  /** Two lines of a file may share their code: the page stops when either of them wants it to. */
  wantedCondition(): string | undefined {
    const conditions = [...new Set([...this.owners].map(owner => owner.condition()))];
    if (conditions.length < 2) return conditions[0];
    return conditions.includes('') ? '' : conditions.map(condition => `(${condition}\n)`).join(' || ');
  }

  isBefore(lineNumber: number, columnNumber: number): boolean {
    return (this.lineNumber - lineNumber || this.columnNumber - columnNumber) <= 0;
  }
}
