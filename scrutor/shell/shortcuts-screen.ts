import { UIString } from '../foundation/text/ui-string.ts';
import type { ShortcutDescriptor } from '../ui/input/keyboard-shortcut.ts';

declare module '../foundation/velsor.ts' {
  interface VelsorNamespace {
    shortcutsScreen: ShortcutsScreen;
  }
}

interface ShortcutsLine {
  keys: ShortcutDescriptor[];
  /** Between the keys. */
  delimiter: string;
  description: string;
}

/** What the keyboard help says: whoever handles keys describes them here. */
export class ShortcutsScreen {
  private readonly _sections = new Map<string, ShortcutsSection>();

  section(name: string): ShortcutsSection {
    let section = this._sections.get(name);
    if (!section) {
      section = new ShortcutsSection(name);
      this._sections.set(name, section);
    }
    return section;
  }

  /** In the order of their first request, which is the order in which they are shown. */
  sections(): Iterable<ShortcutsSection> {
    return this._sections.values();
  }
}

export class ShortcutsSection {
  readonly lines: ShortcutsLine[] = [];

  constructor(readonly name: string) {}

  addKey(key: ShortcutDescriptor, description: string): void {
    this.lines.push({ keys: [key], delimiter: '', description });
  }

  /** A pair such as next and previous. */
  addRelatedKeys(keys: ShortcutDescriptor[], description: string): void {
    this.lines.push({ keys, delimiter: '/', description });
  }

  /** Any of them does the same. */
  addAlternateKeys(keys: ShortcutDescriptor[], description: string): void {
    this.lines.push({ keys, delimiter: UIString('or'), description });
  }
}
