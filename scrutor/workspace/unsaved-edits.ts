import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { fileSystemProjectId } from './folders/file-system-mapping.ts';
import type { Project } from './project.ts';
import { type ProjectType, projectTypes } from './project-delegate.ts';
import type { UISourceCode } from './ui-source-code.ts';

export const unsavedEditsWarning = 'Mirvash have unsaved changes that will be permanently lost.';

/** Their files go with the page, and what has been typed into them. */
const projectsOfPage: ProjectType[] = [projectTypes.Network, projectTypes.Debugger, projectTypes.LiveEdit];

/** What the user has agreed to lose. Whatever is typed afterwards is not meant. */
const textsGivenUp = new WeakMap<UISourceCode, string | null>();

/** To be asked before the user's own reload. True when there is nothing to lose, or the user agrees to lose it. */
export function mayLeavePage(): boolean {
  return mayLose(file => projectsOfPage.includes(file.project().type()));
}

export function isGivenUp(file: UISourceCode): boolean {
  return textsGivenUp.get(file) === file.workingCopy();
}

/** The same before a folder is given back to the host. */
export function mayLeaveFolder(fileSystemPath: string): boolean {
  return mayLose(file => file.project().id() === fileSystemProjectId(fileSystemPath));
}

/** And before the files whose path begins like the folder's leave the project. */
export function mayExcludeFolder(project: Project, folderPath: string): boolean {
  return mayLose(file => file.project() === project && `/${file.path()}`.startsWith(folderPath));
}

function mayLose(isAtRisk: (file: UISourceCode) => boolean): boolean {
  const files = Velsor.workspace.unsavedSourceCodes().filter(isAtRisk);
  if (files.length && !window.confirm(UIString(unsavedEditsWarning))) return false;
  for (const file of files) textsGivenUp.set(file, file.workingCopy());
  return true;
}
