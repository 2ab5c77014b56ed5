import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

export interface StoredSnippet {
  /** A whole number from 1, in decimal. */
  id: string;
  name?: string;
  content?: string;
}

/** A small script that the user has written. A change that the browser's storage refuses is not made. */
export class Snippet {
  constructor(
    private readonly _storage: SnippetStorage,
    readonly id: string,
    private _name: string,
    private _content: string,
  ) {}

  static fromObject(storage: SnippetStorage, { id, name, content }: StoredSnippet): Snippet {
    return new Snippet(storage, id, name || storage.namePrefix + id, content ?? '');
  }

  get name(): string {
    return this._name;
  }

  get content(): string {
    return this._content;
  }

  /** Whether it was stored. */
  setName(name: string): boolean {
    return this._change(name, this._content);
  }

  /** Whether it was stored. */
  setContent(content: string): boolean {
    return this._change(this._name, content);
  }

  serializeToObject(): StoredSnippet {
    return { id: this.id, name: this._name, content: this._content };
  }

  private _change(name: string, content: string): boolean {
    const before = [this._name, this._content];
    if (name === this._name && content === this._content) return true;
    [this._name, this._content] = [name, content];
    if (this._storage._saveSettings()) return true;
    [this._name, this._content] = before;
    return false;
  }
}

/** The snippets from one start to the next. Every change writes them all. */
export class SnippetStorage {
  readonly namePrefix = UIString('Snippet ');
  private readonly _snippetsSetting = settings.createSetting<StoredSnippet[]>('snippets', [], ['id']);
  private readonly _lastSnippetIdentifierSetting = settings.createSetting('lastSnippetIdentifier', 0);
  private readonly _snippets = new Map<string, Snippet>();

  constructor() {
    const names = new Set<string>();
    for (const stored of this._snippetsSetting.get().filter(isStoredSnippet)) {
      let snippet = Snippet.fromObject(this, stored);
      // Two windows may have given the same name to two snippets.
      while (names.has(snippet.name)) {
        snippet = Snippet.fromObject(this, { ...stored, name: `${snippet.name} (${stored.id})` });
      }
      names.add(snippet.name);
      this._snippets.set(stored.id, snippet);
    }
  }

  /** Oldest first. */
  snippets(): Snippet[] {
    return [...this._snippets.values()].sort((a, b) => Number(a.id) - Number(b.id));
  }

  snippetForId(id: string): Snippet | undefined {
    return this._snippets.get(id);
  }

  snippetForName(name: string): Snippet | null {
    return this.snippets().find(snippet => snippet.name === name) ?? null;
  }

  /** An empty one. No number is given out twice, and none whose default name the user has given to another. */
  createSnippet(): Snippet {
    let number = countOf(this._lastSnippetIdentifierSetting.refresh()) + 1;
    while (this.snippetForId(String(number)) || this.snippetForName(this.namePrefix + number)) number++;
    this._lastSnippetIdentifierSetting.set(number);
    const snippet = Snippet.fromObject(this, { id: String(number) });
    this._snippets.set(snippet.id, snippet);
    this._saveSettings();
    return snippet;
  }

  deleteSnippet(snippet: Snippet): void {
    this._snippets.delete(snippet.id);
    this._saveSettings();
  }

  reset(): void {
    this._lastSnippetIdentifierSetting.set(0);
    this._snippets.clear();
    this._saveSettings();
  }

  /** Whether the storage took them. */
  _saveSettings(): boolean {
    return this._snippetsSetting.set(this.snippets().map(snippet => snippet.serializeToObject()));
  }
}

/** What was stored as a counter. */
export function countOf(stored: number): number {
  return Number.isSafeInteger(stored) && stored > 0 ? stored : 0;
}

function isStoredSnippet(stored: StoredSnippet | null): boolean {
  return (
    typeof stored?.id === 'string' &&
    /^\d+$/.test(stored.id) &&
    typeof (stored.name ?? '') === 'string' &&
    typeof (stored.content ?? '') === 'string'
  );
}
