import type { CSSRule } from '../../css/records/css-rule.ts';
import type { DOMNode } from '../../dom/dom-node.ts';
import type { TextRange } from '../../foundation/text/text-range.ts';
import type { Linkifier } from '../../ui/link/linkifier.ts';
import type { EditMarks } from '../pane/edit-marks.ts';
import type { SpectrumPopupHelper } from '../picker/spectrum-popup-helper.ts';
import type { StylePropertiesSection } from './style-properties-section.ts';

export interface StylesSidebarPaneEvents {
  /** Also for what is only tried out while the user types. */
  'style edited': undefined;
  'style property toggled': undefined;
}

/** The Styles pane, as its sections and their rows know it. */
export interface SectionPane {
  readonly node: DOMNode | undefined;
  readonly marks: EditMarks;
  /** Its links last until the next rebuild. */
  readonly linkifier: Linkifier;
  readonly spectrumHelper: SpectrumPopupHelper;
  /** Not while it shows the former element, whose successor's styles are on their way. */
  readonly showsSelectedNode: boolean;
  /** Nor while it is hidden or has an edit open. */
  readonly mayStartEditing: boolean;
  /** Runs the cascade again over the sections that are there; the edited one makes its rows anew. */
  _refreshUpdate(editedSection?: StylePropertiesSection, forceFetch?: boolean, callback?: () => void): void;
  /** Has the styles read anew as soon as nothing is being edited, and all sections made from them. */
  requestRebuild(): void;
  /**
   * To be called when a rule is new or has another selector: the page alone knows its place among the others, which the
   * sections then take. Those that are being edited, or apply no more, stay.
   */
  requestOrder(): void;
  /** To be called when an edit has made the text of `before` that of `after`, with the edited rule as it was. */
  followEdit(rule: CSSRule | undefined, before: TextRange | undefined, after: TextRange | undefined): void;
  removeSection(section: StylePropertiesSection): void;
  dispatchEventToListeners(eventType: keyof StylesSidebarPaneEvents): unknown;
}
