import {
  createChild,
  createElementWithClass,
  createTextChild,
  offsetRelativeToWindow,
} from '../../foundation/page/elements.ts';
import { consume, isEnterKey } from '../../foundation/page/events.ts';
import { isSelfOrAncestor } from '../../foundation/page/nodes.ts';
import { ScrutorFrontendHost } from '../../host/frontend-host.ts';
import { HelpScreen } from '../dialogs/help-screen.ts';
import {
  addFocusBoundary,
  removeFocusBoundary,
  restoreFocusFromElement,
  setCurrentFocusElement,
} from '../input/focus.ts';
import { isSteady } from '../input/steady-clicks.ts';
import { type ContextMenuDescriptor, contextMenuItemSelected } from './menu-choice.ts';
import './soft-context-menu.css';

/** How long the pointer rests on an entry before its submenu opens, in milliseconds. */
const submenuDelay = 150;

/** Until then a release where the menu was opened is the end of the click that opened it. */
const openingClickDuration = 300;

/** How far a submenu reaches over the menu beside it, in pixels. */
const submenuOverlap = 3;

interface Entry {
  element: HTMLElement;
  descriptor: ContextMenuDescriptor;
  submenuTimer?: number;
}

/**
 * A menu drawn in the page. The top-level menu brings a pane over the whole window, which holds the menus
 * and catches clicks outside them. Keys that are pressed meanwhile reach nothing else.
 */
export class SoftContextMenu {
  private readonly _element = createElementWithClass('div', 'soft-context-menu');
  private readonly _entries: Entry[] = [];
  private _highlighted: Entry | undefined;
  private _subMenu: SoftContextMenu | undefined;
  /** That has opened the submenu. */
  private _subMenuEntry: Entry | undefined;

  /** These belong to the top-level menu. */
  private _glassPane: HTMLElement | undefined;
  private _openingEvent: MouseEvent | undefined;
  private readonly _closed = new AbortController();

  constructor(
    private readonly _items: ContextMenuDescriptor[],
    private readonly _parentMenu?: SoftContextMenu,
  ) {}

  show(event: MouseEvent): void {
    this._openingEvent = event;

    this._glassPane = createChild(document.body, 'div', 'soft-context-menu-glass-pane');
    this._glassPane.tabIndex = 0;
    addFocusBoundary(this._glassPane);
    // Before the entries hear of it: where room is short, the menu opens with one of them under the pointer.
    this._glassPane.addEventListener('mouseup', event => this._ignoreOpeningClick(event), true);
    this._glassPane.addEventListener('mouseup', event => {
      this._close();
      consume(event, true);
    });
    this._glassPane.addEventListener('contextmenu', event => consume(event, true));

    // On the window, since keys that work everywhere listen on the document before anything inside it.
    const { signal } = this._closed;
    window.addEventListener('keydown', event => this._focusedMenu()._keyDown(event), {
      capture: true,
      signal,
    });

    this._build(this._glassPane);
    const { x, y } = positionInWindow(event);
    this._place(x, y, x);
    window.addEventListener('resize', () => this._placeAgain(x, y), { signal });
    // The user has turned to another window, or to the page that embeds this one.
    window.addEventListener('blur', () => this._close(), { signal });
    this._focus();
    consume(event, true);
  }

  private _build(glassPane: HTMLElement): void {
    this._element.tabIndex = 0;
    this._element.addEventListener('mouseup', event => consume(event));
    for (const descriptor of this._items) this._entries.push(this._createEntry(descriptor));
    glassPane.append(this._element);
  }

  /** The upper left corner goes to the point; without room on the right, the right edge goes to `flippedX`. */
  private _place(x: number, y: number, flippedX: number): void {
    const { width, height } = this._element.getBoundingClientRect();
    const { clientWidth, clientHeight } = this._topLevelMenu()._glassPane!;
    const left = x + width > clientWidth ? Math.min(flippedX, clientWidth) - width : x;
    const top = Math.min(y, clientHeight - height);
    this._element.style.left = `${Math.max(0, left)}px`;
    this._element.style.top = `${Math.max(0, top)}px`;
  }

  /** The window has another size. */
  private _placeAgain(x: number, y: number): void {
    this._place(x, y, x);
    for (let menu: SoftContextMenu = this; menu._subMenu; menu = menu._subMenu) menu._placeSubMenu();
  }

  private _createEntry(descriptor: ContextMenuDescriptor): Entry {
    if (descriptor.type === 'separator') {
      const element = createChild(this._element, 'div', 'soft-context-menu-separator');
      createChild(element, 'div', 'separator-line');
      element.addEventListener('mousemove', () => this._hideSubMenu());
      return { element, descriptor };
    }

    const element = createChild(this._element, 'div', 'soft-context-menu-item');
    const entry: Entry = { element, descriptor };
    const checkmark = createChild(element, 'span', 'soft-context-menu-item-checkmark');
    checkmark.textContent = '✓ ';
    if (!(descriptor.type === 'checkbox' && descriptor.checked)) checkmark.style.opacity = '0';
    createTextChild(element, descriptor.label);
    if (descriptor.type === 'subMenu') {
      createChild(element, 'span', 'soft-context-menu-item-submenu-arrow').textContent = '▶';
    }
    element.classList.toggle('disabled', !descriptor.enabled);
    element.addEventListener('mousedown', event => consume(event, true));
    element.addEventListener('mouseup', event => {
      consume(event, true);
      this._trigger(entry);
    });
    // A menu that opens or scrolls under a resting pointer gets "mouseover", too. Then the keys are in charge.
    element.addEventListener('mousemove', () => this._highlight(isChoosable(entry) ? entry : undefined));
    element.addEventListener('mouseout', event => {
      if (this._highlighted === entry) this._mouseOut(event);
    });
    return entry;
  }

  private _mouseOut(event: MouseEvent): void {
    const target = event.relatedTarget as Node | null;
    const leftForSubMenu =
      this._subMenu &&
      target &&
      target !== this._topLevelMenu()._glassPane &&
      !isSelfOrAncestor(this._element, target);
    if (!leftForSubMenu) this._highlight(undefined);
  }

  private _highlight(entry: Entry | undefined): void {
    if (this._highlighted === entry) return;
    this._hideSubMenu();
    if (this._highlighted) {
      this._highlighted.element.classList.remove('soft-context-menu-item-mouse-over');
      cancelSubmenuTimer(this._highlighted);
    }
    this._highlighted = entry;
    if (!entry) return;
    entry.element.classList.add('soft-context-menu-item-mouse-over');
    this._focus();
    if (entry.descriptor.type === 'subMenu') {
      entry.submenuTimer = window.setTimeout(() => this._showSubMenu(entry), submenuDelay);
    }
  }

  private _trigger(entry: Entry): void {
    if (!isChoosable(entry)) return;
    const { descriptor } = entry;
    if (descriptor.type === 'subMenu') {
      this._showSubMenu(entry);
      return;
    }
    const wasOpen = this._topLevelMenu()._close();
    if (wasOpen && 'id' in descriptor) contextMenuItemSelected(descriptor.id);
  }

  private _showSubMenu(entry: Entry): void {
    cancelSubmenuTimer(entry);
    if (this._subMenu || entry.descriptor.type !== 'subMenu') return;
    this._subMenu = new SoftContextMenu(entry.descriptor.subItems, this);
    this._subMenu._build(this._topLevelMenu()._glassPane!);
    this._subMenuEntry = entry;
    this._placeSubMenu();
  }

  /** The first entry of the submenu stands beside the entry that opens it. */
  private _placeSubMenu(): void {
    const { left, right } = this._element.getBoundingClientRect();
    const { offsetTop = 0 } = this._subMenu!._entries[0]?.element ?? {};
    const top = this._subMenuEntry!.element.getBoundingClientRect().top - offsetTop - this._element.clientTop;
    this._subMenu!._place(right - submenuOverlap, top, left + submenuOverlap);
  }

  private _hideSubMenu(): void {
    if (!this._subMenu) return;
    this._subMenu._discard();
    this._subMenu = undefined;
    this._focus();
  }

  private _discard(): void {
    if (this._highlighted) cancelSubmenuTimer(this._highlighted);
    this._subMenu?._discard();
    this._element.remove();
  }

  /** Closes the top-level menu with all others, and gives the focus back. False when it was closed already. */
  private _close(): boolean {
    const glassPane = this._glassPane;
    if (!glassPane) return false;
    this._glassPane = undefined;
    this._closed.abort();
    removeFocusBoundary(glassPane);
    restoreFocusFromElement(glassPane);
    // One that has come meanwhile covers whoever had the focus.
    if (HelpScreen.isVisible()) HelpScreen.focus();
    this._discard();
    glassPane.remove();
    return true;
  }

  /** Compares the events' own times, since a busy page is told late of a quick release. */
  private _ignoreOpeningClick(release: MouseEvent): void {
    const press = this._openingEvent!;
    if (isSteady(press, release) && release.timeStamp - press.timeStamp < openingClickDuration)
      consume(release);
  }

  private _keyDown(event: KeyboardEvent): void {
    consume(event, true);
    switch (event.key) {
      case 'ArrowUp':
        this._step(-1);
        return;
      case 'ArrowDown':
        this._step(1);
        return;
      case 'ArrowLeft':
        if (!this._parentMenu) return;
        this._highlight(undefined);
        this._parentMenu._focus();
        return;
      case 'ArrowRight':
        if (this._highlighted?.descriptor.type !== 'subMenu') return;
        this._showSubMenu(this._highlighted);
        this._subMenu?._focus();
        this._subMenu?._step(1);
        return;
      case 'Escape':
        this._topLevelMenu()._close();
        return;
    }
    if (this._highlighted && (event.key === ' ' || isEnterKey(event))) this._trigger(this._highlighted);
  }

  /** Without a highlighted entry, steps in from the end that the step comes from. */
  private _step(direction: 1 | -1): void {
    const choosable = this._entries.filter(isChoosable);
    const next = this._highlighted
      ? choosable[choosable.indexOf(this._highlighted) + direction]
      : choosable.at(direction === 1 ? 0 : -1);
    if (!next) return;
    this._highlight(next);
    next.element.scrollIntoView({ block: 'nearest' });
  }

  private _focus(): void {
    setCurrentFocusElement(this._element);
  }

  /** Whose keys these are: the top-level menu's too when the focus has slipped away, since the menus stay in view. */
  private _focusedMenu(): SoftContextMenu {
    let menu: SoftContextMenu | undefined = this;
    while (menu && menu._element !== document.activeElement) menu = menu._subMenu;
    return menu ?? this;
  }

  private _topLevelMenu(): SoftContextMenu {
    return this._parentMenu?._topLevelMenu() ?? this;
  }
}

function isChoosable({ descriptor }: Entry): boolean {
  return descriptor.type !== 'separator' && descriptor.enabled;
}

function cancelSubmenuTimer(entry: Entry): void {
  clearTimeout(entry.submenuTimer);
  entry.submenuTimer = undefined;
}

/** An event inside a frame counts from that frame's corner. */
function positionInWindow(event: MouseEvent): { x: number; y: number } {
  const frame = (event.target as Node | null)?.ownerDocument?.defaultView?.frameElement;
  const isNested = frame && frame !== window.frameElement;
  const { x, y } = isNested ? offsetRelativeToWindow(frame, window) : { x: 0, y: 0 };
  return { x: x + event.clientX, y: y + event.clientY };
}

ScrutorFrontendHost.showContextMenu ??= (event, items) => new SoftContextMenu(items).show(event);
