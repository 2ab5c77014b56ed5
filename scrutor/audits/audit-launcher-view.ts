/*
 * Draws the form in which audit categories are ticked, starts and stops runs, and shows how far a
 * reloading page has got. Whatever changes the form ends in one method that derives the state of
 * its controls from the boxes, the page and the progress indicator. The indicator doubles as the
 * mark of a run: it is set before anything else happens in a run and cleared last but one, just
 * before the controls are refreshed. Ticks are stored under display names after each change by the
 * user and each added category, and are read back when a category is added.
 */
import '../ui/bar/launcher-button.css';
import './audit-launcher-view.css';
import { lowerBound } from '../foundation/lists.ts';
import { createChild, createElementWithClass } from '../foundation/page/elements.ts';
import { settings } from '../foundation/settings/settings.ts';
import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import type { VelsorEvent } from '../foundation/velsor-object.ts';
import type { NetworkRequest } from '../network/request/network-request.ts';
import { resourceTypes } from '../network/resource-type.ts';
import { ProgressIndicator } from '../ui/bar/progress-indicator.ts';
import { View } from '../ui/view/view.ts';
import { mayLeavePage } from '../workspace/unsaved-edits.ts';
import type { RunnableCategory } from './audit-category.ts';
import type { AuditController } from './audit-controller.ts';

/**
 * The label around `box` is what stands in the page; `displayName` serves as sort key and as key
 * in the stored selection, `id` only for running and removing.
 */
interface ListedCategory {
  id: string;
  displayName: string;
  box: HTMLInputElement;
}

/** The form in which categories are picked and run. */
export class AuditLauncherView extends View {
  /** Stands for the box "Select All" in the stored selection. */
  static readonly AllCategoriesKey = '__AllCategories';

  /** By display name, since the ids of extensions change from one visit to the next. */
  private readonly _selection = settings.createSetting<Record<string, boolean>>(
    'selectedAuditCategories',
    {},
  );
  /**
   * Kept in the same order as the children of `_categoriesElement`, so that an index found here is
   * also the place of the label there.
   */
  private readonly _sortedCategories: ListedCategory[] = [];
  private readonly _categoriesElement = createElementWithClass('fieldset', 'audit-categories-container');
  private readonly _buttonRow = createElementWithClass('div', 'button-container');
  private readonly _selectAllBox = createChoice('checkbox', UIString('Select All'));
  private readonly _presentStateRadio = createChoice('radio', UIString('Audit Present State'));
  private readonly _reloadRadio = createChoice('radio', 'Reload Page and Audit on Load');
  private readonly _runButton = createButton('audit-run-button primary', () => this._toggleRunning());
  /** There exactly while a run is under way. */
  private _progressIndicator: ProgressIndicator | undefined;
  private _totalResources = 0;
  private _loadedResources = 0;

  constructor(private readonly _auditController: AuditController) {
    super();
    this.element.classList.add('audit-launcher-view', 'fill');
    this._createControls();
    // A first frame makes the reload possible, so the radio for it has to be looked at again.
    Velsor.resourceTreeModel.addEventListener('FrameAdded', this._updateControls, this);
  }

  /**
   * A category arrives ticked if "Select All" is on or its name was stored as ticked. The
   * comparison with `true` matters for a name such as "constructor", for which a plain object
   * yields an inherited function.
   */
  addCategory({ id, displayName }: RunnableCategory): void {
    const box = createChoice('checkbox', displayName);
    box.parentElement!.id = `audit-category-${id}`;
    box.checked = this._selectAllBox.checked || this._selection.get()[displayName] === true;
    box.addEventListener('click', () => this._categoryClicked());
    // With "Held" and "Network Utilization" listed, "constructor" gets index 0 and "Late" gets
    // index 1.
    const index = lowerBound(this._sortedCategories, displayName, (name, listed) =>
      name.localeCompare(listed.displayName),
    );
    // Done before the array changes, while both orders still agree. An index past the last label
    // yields no child, and `null` then makes `insertBefore` append.
    this._categoriesElement.insertBefore(box.parentElement!, this._categoriesElement.children[index] ?? null);
    this._sortedCategories.splice(index, 0, { id, displayName, box });
    // What is stored of categories that may still come is kept until the user makes a new choice.
    this._storeSelection(this._selection.get());
  }

  /** The choice of it is kept, for when it comes again. */
  removeCategory(id: string): void {
    // An unknown id gives -1, which `splice` would take for the last category; hence the return.
    const index = this._sortedCategories.findIndex(category => category.id === id);
    if (index < 0) return;
    const [{ box }] = this._sortedCategories.splice(index, 1);
    box.parentElement!.remove();
    // If the removed category was the last one ticked, nothing is left to run and the button must
    // go dead.
    this._updateControls();
  }

  private _createControls(): void {
    const content = createChild(this.element, 'div', 'audit-launcher-view-content');
    createChild(content, 'h1').textContent = UIString('Select audits to run');
    this._selectAllBox.parentElement!.id = 'audit-launcher-selectall';
    // Another window may have left a category out since.
    const stored = this._selection.get();
    // One stored `false` outweighs the stored "Select All": `{ Held: false, __AllCategories: true
    // }` leaves the box empty. With nothing stored it is empty too.
    this._selectAllBox.checked =
      stored[AuditLauncherView.AllCategoriesKey] === true && !Object.values(stored).includes(false);
    this._selectAllBox.addEventListener('click', () => this._selectAllClicked());
    const spacer = createElementWithClass('div', 'flexible-space');
    content.append(this._selectAllBox.parentElement!, this._categoriesElement, spacer, this._buttonRow);

    for (const radio of [this._presentStateRadio, this._reloadRadio]) {
      // The shared name makes the two radios exclude each other.
      radio.name = 'audit-mode';
      this._buttonRow.append(radio.parentElement!);
    }
    this._presentStateRadio.checked = true;
    const clearButton = createButton('audit-clear-button', () => this._auditController.clearResults());
    clearButton.textContent = UIString('Clear');
    this._buttonRow.append(this._runButton, clearButton);
    this._updateControls();
  }

  /**
   * Safe to call at any time, since it keeps nothing of its own and works out each control's state
   * afresh.
   */
  private _updateControls(): void {
    const isRunning = Boolean(this._progressIndicator);
    this._runButton.textContent = isRunning ? UIString('Stop') : UIString('Run');
    this._runButton.classList.toggle('running', isRunning);
    this._runButton.disabled = !this._checkedCategories().length;
    // Disabling the fieldset disables the category boxes within it, so the choice cannot change
    // under a run.
    for (const control of [this._selectAllBox, this._categoriesElement, this._presentStateRadio])
      control.disabled = isRunning;
    this._reloadRadio.disabled = isRunning || !Velsor.resourceTreeModel.mainFrame;
  }

  // The selection

  private _checkedCategories(): ListedCategory[] {
    // The ids go to the controller in this order, which is that of the display names.
    return this._sortedCategories.filter(({ box }) => box.checked);
  }

  private _selectAllClicked(): void {
    // Setting `checked` from code fires no click, so `_categoryClicked` stays out of it and the
    // selection is stored once, not once per box.
    for (const { box } of this._sortedCategories) box.checked = this._selectAllBox.checked;
    this._storeSelection();
  }

  private _categoryClicked(): void {
    this._selectAllBox.checked = this._sortedCategories.every(({ box }) => box.checked);
    this._storeSelection();
  }

  /**
   * The boxes are spread after `kept` and so win over it. Given `{ Held: true, Absent: true }` as
   * `kept`, "Absent" survives; without `kept`, as after a click, just the listed names and "Select
   * All" remain.
   */
  private _storeSelection(kept?: Record<string, boolean>): void {
    this._selection.set({
      ...kept,
      ...Object.fromEntries(this._sortedCategories.map(({ displayName, box }) => [displayName, box.checked])),
      [AuditLauncherView.AllCategoriesKey]: this._selectAllBox.checked,
    });
    this._updateControls();
  }

  // A run

  private _toggleRunning(): void {
    // Cancelling leads back here by the "Canceled" event, whose listener does the clearing up.
    if (this._progressIndicator) this._progressIndicator.cancel();
    else this._startRun();
  }

  private _startRun(): void {
    // Asked before anything is set, so a refusal leaves the form as it was.
    if (this._reloadRadio.checked && !mayLeavePage()) return;
    const indicator = new ProgressIndicator();
    this._progressIndicator = indicator;
    indicator.addEventListener('Canceled', this._leaveRun, this);
    indicator.show(this._buttonRow);
    this._updateControls();
    this._startCountingRequests();
    // The first callback ends the counting, after which requests no longer overwrite the
    // indicator's title. The second ends the run in the same way as a cancellation does.
    this._auditController.initiateAudit(
      this._checkedCategories().map(({ id }) => id),
      indicator,
      this._presentStateRadio.checked,
      () => this._stopCountingRequests(),
      () => this._leaveRun(),
    );
  }

  /**
   * Reached by cancellation and by completion alike. Counting stops before the indicator is
   * dropped, because the request listeners rely on it.
   */
  private _leaveRun(): void {
    this._stopCountingRequests();
    this._progressIndicator?.done();
    this._progressIndicator = undefined;
    this._updateControls();
  }

  // The wait for the reloaded page

  private _startCountingRequests(): void {
    // Each run counts from nothing, so the title first reads "Loading (0 of 0)".
    this._totalResources = 0;
    this._loadedResources = 0;
    Velsor.networkManager.addEventListener('RequestStarted', this._onRequestStarted, this);
    Velsor.networkManager.addEventListener('RequestFinished', this._onRequestFinished, this);
    this._showRequestCounts();
  }

  /**
   * May run twice for one run, once when the waiting ends and again when the run does. The
   * listeners are found by the same method and the same `this` with which they were added.
   */
  private _stopCountingRequests(): void {
    Velsor.networkManager.removeEventListener('RequestStarted', this._onRequestStarted, this);
    Velsor.networkManager.removeEventListener('RequestFinished', this._onRequestFinished, this);
  }

  private _onRequestStarted({ data: request }: VelsorEvent<NetworkRequest>): void {
    // A WebSocket stays open for as long as the page likes, so the wait is not measured by it;
    // finishing leaves it out likewise.
    if (request.type !== resourceTypes.WebSocket) this._totalResources++;
    this._showRequestCounts();
  }

  private _onRequestFinished({ data: request }: VelsorEvent<NetworkRequest>): void {
    if (request.type !== resourceTypes.WebSocket) this._loadedResources++;
    this._showRequestCounts();
  }

  private _showRequestCounts(): void {
    // The indicator is there because it is set before the listeners are added and cleared after
    // they are removed.
    this._progressIndicator!.setTitle(
      UIString('Loading (%d of %d)', this._loadedResources, this._totalResources),
    );
  }
}

/** The input lies in its label. */
function createChoice(type: 'checkbox' | 'radio', text: string): HTMLInputElement {
  // Callers reach the label as `parentElement`, to give it an id or to place and remove it; a
  // click on the text toggles the input.
  const label = document.createElement('label');
  const input = createChild(label, 'input');
  input.type = type;
  label.append(text);
  return input;
}

function createButton(className: string, clicked: () => void): HTMLButtonElement {
  const button = createElementWithClass('button', `launcher-button ${className}`);
  button.type = 'button';
  button.addEventListener('click', clicked);
  return button;
}
