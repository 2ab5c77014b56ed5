import { naturalOrderComparator } from '../../../foundation/lists.ts';
import { UIString } from '../../../foundation/text/ui-string.ts';
import type { StatusBarButton } from '../../../ui/bar/status-bar-button.ts';
import { StatusBarComboBox } from '../../../ui/bar/status-bar-item.ts';
import { appendReplayButton } from '../replay-button.ts';
import type { CallArgument } from '../trace-log.ts';

/** The number of choices that the back button remembers. */
const maxHistoryLength = 256;

/** Lists every resource that has been named so far, with buttons that walk through those that were chosen. */
export class ResourceSelector {
  private readonly _selector = new StatusBarComboBox(() => this._chosen());
  /** By resource id; the first one met. */
  private readonly _descriptions = new Map<string, string>();
  private readonly _backButton: StatusBarButton;
  private readonly _forwardButton: StatusBarButton;
  /** The most recent is last in both. */
  private readonly _back: HTMLOptionElement[] = [];
  private readonly _forward: HTMLOptionElement[] = [];
  private _current: HTMLOptionElement;

  constructor(
    bar: HTMLElement,
    private readonly _onChange: () => void,
  ) {
    this._backButton = appendReplayButton(
      bar,
      UIString('Previous resource.'),
      'canvas-replay-state-prev',
      () => this._navigate(this._back, this._forward),
    );
    this._forwardButton = appendReplayButton(
      bar,
      UIString('Next resource.'),
      'canvas-replay-state-next',
      () => this._navigate(this._forward, this._back),
    );
    this._current = this._selector.createOption(
      UIString('<auto>'),
      UIString('Show state of the resource that was replayed last.'),
      '',
    );
    bar.append(this._selector.element);
    this._updateButtons();
  }

  /** Empty for the resource of the last replay. */
  get selectedId(): string {
    return this._current.value;
  }

  select(resourceId: string): void {
    const option = [...this._selector.selectElement.options].find(({ value }) => value === resourceId);
    if (!option) return;
    this._selector.select(option);
    this._chosen();
  }

  /** Resources whose descriptions differ only in their digits are of one kind. */
  kindOf(resourceId: string | undefined): string {
    return (this._descriptions.get(resourceId ?? '') ?? '').replace(/\d+/g, '');
  }

  /** Lists those of the values that are resources and have not been met before. */
  collect(values: Iterable<CallArgument | undefined>): void {
    const found: CallArgument[] = [];
    for (const value of values) {
      if (!value?.resourceId || this._descriptions.has(value.resourceId)) continue;
      this._descriptions.set(value.resourceId, value.description);
      found.push(value);
    }
    found.sort((a, b) => naturalOrderComparator(a.description, b.description));

    const select = this._selector.selectElement;
    let next = select.options[0].nextSibling;
    for (const { description, resourceId } of found) {
      while (next && naturalOrderComparator(next.textContent!, description) < 0) next = next.nextSibling;
      const option = new Option(description, resourceId);
      option.title = UIString('Show state of this resource.');
      select.insertBefore(option, next);
    }
  }

  private _chosen(): void {
    const option = this._selector.selectedOption()!;
    if (option === this._current) return;
    this._back.push(this._current);
    if (this._back.length > maxHistoryLength) this._back.shift();
    this._forward.length = 0;
    this._moveTo(option);
  }

  private _navigate(from: HTMLOptionElement[], to: HTMLOptionElement[]): void {
    const option = from.pop();
    if (!option) return;
    to.push(this._current);
    this._selector.select(option);
    this._moveTo(option);
  }

  private _moveTo(option: HTMLOptionElement): void {
    this._current = option;
    this._updateButtons();
    this._onChange();
  }

  private _updateButtons(): void {
    this._backButton.setEnabled(this._back.length > 0);
    this._forwardButton.setEnabled(this._forward.length > 0);
  }
}
