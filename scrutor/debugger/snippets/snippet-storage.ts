import { settings } from '../../foundation/settings/settings.ts';
import { UIString } from '../../foundation/text/ui-string.ts';

export interface StoredSnippet {
  /** A whole number from 1, in decimal. */
  id: string;
  name?: string;
  content?: string;
}

/**
 * A small script that the user has written. A change that the browser's storage refuses is not made. One that another
 * window has deleted comes back with its next change.
 */
export class Snippet {
  private _name = '';
  private _content = '';

  constructor(
    private readonly _storage: SnippetStorage,
    readonly id: string,
  ) {}

  static fromObject(storage: SnippetStorage, { id, name, content }: StoredSnippet): Snippet {
    const snippet = new Snippet(storage, id);
    snippet._take(name || storage.namePrefix + id, content ?? '');
    return snippet;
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
    const before = [this._name, this._content] as const;
    const isStored = this._storage.snippetForId(this.id) === this;
    if (isStored && name === this._name && content === this._content) return true;
    this._take(name, content);
    if (this._storage._save(this)) return true;
    this._take(...before);
    // What was refused is not kept for the next time.
    this._storage._save(this);
    return false;
  }

  /** For the storage, which has it already. */
  _take(name: string, content: string): void {
    this._name = name;
    this._content = content;
  }
}

/** The snippets from one start to the next. Every change writes them all. */
export class SnippetStorage {
  readonly namePrefix = UIString('Snippet ');
  private readonly _snippetsSetting = settings.createSetting<StoredSnippet[]>('snippets', [], ['id']);
  private readonly _lastSnippetIdentifierSetting = settings.createSetting('lastSnippetIdentifier', 0);
  private readonly _snippets = new Map<string, Snippet>();

  constructor() {
    this._takeStored(this._snippetsSetting.get());
  }

  /** Takes up what other windows have stored since. */
  refresh(): void {
    this._takeStored(this._snippetsSetting.refresh());
  }

  private _takeStored(list: StoredSnippet[]): void {
    const known = new Map(this._snippets);
    this._snippets.clear();
    const names = new Set<string>();
    for (const stored of list.filter(isStoredSnippet)) {
      const snippet = Snippet.fromObject(this, stored);
      let { name } = snippet;
      // Two windows may have given the same name to two snippets.
      while (names.has(name)) name = `${name} (${stored.id})`;
      names.add(name);
      const kept = known.get(stored.id) ?? snippet;
      kept._take(name, snippet.content);
      this._snippets.set(stored.id, kept);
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
    this._save(snippet);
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

  /** Whether the storage took it. */
  _save(snippet: Snippet): boolean {
    this._snippets.set(snippet.id, snippet);
    return this._saveSettings();
  }

  private _saveSettings(): boolean {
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
