import { CSSStyleModel } from '../css/css-style-model.ts';
import { DOMAgent } from '../dom/dom-agent.ts';
import { Velsor } from '../foundation/velsor.ts';
import { FileManager } from '../host/files/file-manager.ts';
import { ScrutorFrontendAPI } from '../host/frontend-api.ts';
import { ScrutorFrontendHost } from '../host/frontend-host.ts';
import { type ResourceType, resourceTypes } from '../network/resource-type.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import { Formatter } from '../source-view/formatter/formatter.ts';
import { createWorkspace, createWorkspaceProviders } from './create-workspace.ts';
import { fileSystemProjectId } from './folders/file-system-mapping.ts';
import { createTestFolder, type TestFolder } from './folders/testing.ts';
import type { Project } from './project.ts';
import { StaticContentProvider } from './providers/static-content-provider.ts';
import type { UISourceCode } from './ui-source-code.ts';

export const folderPath = '/home/u/site';

let lastFolder: TestFolder | undefined;

/** A fresh backend with the models of start-up, as far as the workspace. Without a folder, the host grants none. */
export function startWorkspace(folder?: TestFolder): TestBackend {
  for (const name of Object.keys(lastFolder?.host ?? {})) Reflect.deleteProperty(ScrutorFrontendHost, name);
  Object.assign(ScrutorFrontendHost, folder?.host);
  lastFolder = folder;
  const backend = startModels();
  Velsor.fileManager = new FileManager();
  Velsor.createFormatter = Formatter.createFormatter;
  Velsor.domAgent = new DOMAgent();
  createWorkspace();
  Velsor.cssModel = new CSSStyleModel();
  backend.answer('CSS.enable');
  createWorkspaceProviders();
  return backend;
}

/** As `startWorkspace`, under a host that grants the folder at `folderPath`. Waits for its files. */
export async function startWorkspaceWithFolder(
  texts: Record<string, string>,
): Promise<{ backend: TestBackend; folder: TestFolder; project: Project }> {
  const folder = createTestFolder(() => ScrutorFrontendAPI, folderPath, texts, true);
  const backend = startWorkspace(folder);
  const listed = () => Velsor.workspace.project(fileSystemProjectId(folderPath));
  while (listed()?.uiSourceCodes().length !== folder.files.size)
    await new Promise(resolve => setTimeout(resolve));
  return { backend, folder, project: listed()! };
}

/** Answers the question for the frame tree: a page with these resources, whose types follow from their names. */
export function loadPage(
  backend: TestBackend,
  url = 'http://shop.test/',
  resourceURLs: string[] = [],
  loaderId = 'load-1',
): void {
  const resources = resourceURLs.map(url => ({ url, type: typeOf(url).title(), mimeType: '' }));
  backend.answer('Page.getResourceTree', { frameTree: { frame: mainFrame(url, loaderId), resources } });
}

/** Reports that the page of `loadPage` has navigated, which empties the network projects. */
export function navigate(backend: TestBackend, url = 'http://shop.test/', loaderId = 'load-2'): void {
  backend.report('Page.frameNavigated', { frame: mainFrame(url, loaderId) });
}

/** A network file that has its text at once. Its type follows from its name; a document is not editable. */
export function addFile(url: string, content = '', isContentScript = false): UISourceCode {
  const type = typeOf(url);
  const provider = new StaticContentProvider(type, content);
  const isEditable = type !== resourceTypes.Document;
  return Velsor.networkWorkspaceProvider.addFileForURL(url, provider, isEditable, isContentScript);
}

function mainFrame(url: string, loaderId: string): object {
  return { id: 'main', loaderId, url, securityOrigin: new URL(url).origin, mimeType: 'text/html' };
}

function typeOf(url: string): ResourceType {
  if (/\.[jt]s\b/.test(url)) return resourceTypes.Script;
  if (/\.css\b/.test(url)) return resourceTypes.Stylesheet;
  return /\.png\b/.test(url) ? resourceTypes.Image : resourceTypes.Document;
}
