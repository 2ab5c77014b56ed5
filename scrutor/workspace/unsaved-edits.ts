import { UIString } from '../foundation/text/ui-string.ts';
import { Velsor } from '../foundation/velsor.ts';
import { fileSystemProjectId } from './folders/file-system-mapping.ts';
import type { Project } from './project.ts';
import { type ProjectType, projectTypes } from './project-delegate.ts';
import type { UISourceCode } from './ui-source-code.ts';

export const unsavedEditsWarning = 'Mirvash have unsaved changes that will be permanently lost.';

/** Their files go with the page, and what has been typed into them. */
const projectsOfPage: ProjectType[] = [projectTypes.Network, projectTypes.Debugger, projectTypes.LiveEdit];

/** What the user has agreed to lose with the page. Whatever is typed afterwards is not meant. */
const textsGivenUp = new WeakMap<UISourceCode, string | null>();

/** To be asked before the user's own reload. True when there is nothing to lose, or the user agrees to lose it. */
export function mayLeavePage(): boolean {
  const isOfPage = (file: UISourceCode) => projectsOfPage.includes(file.project().type());
  if (!mayLose(isOfPage)) return false;
  for (const file of Velsor.workspace.unsavedSourceCodes().filter(isOfPage))
    textsGivenUp.set(file, file.workingCopy());
  return true;
}

export function isGivenUp(file: UISourceCode): boolean {
  return textsGivenUp.get(file) === file.workingCopy();
}

/** The same before a folder is given back to the host. */
export function mayLeaveFolder(fileSystemPath: string): boolean {
  return mayLose(file => isInFolder(file, fileSystemPath));
}

/** And before the files whose path begins like the folder's leave the project. */
export function mayExcludeFolder(project: Project, folderPath: string): boolean {
  return mayLose(file => file.project() === project && `/${file.path()}`.startsWith(folderPath));
}

export function discardEditsInFolder(fileSystemPath: string): void {
  for (const file of Velsor.workspace.unsavedSourceCodes())
    if (isInFolder(file, fileSystemPath)) file.resetWorkingCopy();
}

function isInFolder(file: UISourceCode, fileSystemPath: string): boolean {
  return file.project().id() === fileSystemProjectId(fileSystemPath);
}

function mayLose(isAtRisk: (file: UISourceCode) => boolean): boolean {
  return (
    !Velsor.workspace.unsavedSourceCodes().some(isAtRisk) || window.confirm(UIString(unsavedEditsWarning))
  );
}
