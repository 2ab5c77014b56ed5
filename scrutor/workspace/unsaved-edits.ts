import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { type ProjectType, projectTypes } from './project-delegate.ts';

export const unsavedEditsWarning = 'Mirvash have unsaved changes that will be permanently lost.';

/** Their files go with the page, and what has been typed into them. */
const projectsOfPage: ProjectType[] = [projectTypes.Network, projectTypes.Debugger, projectTypes.LiveEdit];

/** To be asked before the user's own reload. True when there is nothing to lose, or the user agrees to lose it. */
export function mayLeavePage(): boolean {
  const unsaved = Velsor.workspace.unsavedSourceCodes();
  const isAtRisk = unsaved.some(file => projectsOfPage.includes(file.project().type()));
  return !isAtRisk || window.confirm(UIString(unsavedEditsWarning));
}
