import { Velsor } from '../foundation/velsor.ts';
import { FileManager } from '../host/files/file-manager.ts';
import { type ResourceType, resourceTypes } from '../network/resource-type.ts';
import { startModels, type TestBackend } from '../network/testing.ts';
import { Formatter } from '../source-view/formatter/formatter.ts';
import { createWorkspace, createWorkspaceProviders } from './create-workspace.ts';
import { StaticContentProvider } from './providers/static-content-provider.ts';
import type { UISourceCode } from './ui-source-code.ts';

/** A fresh backend with the models of start-up, as far as the workspace. */
export function startWorkspace(): TestBackend {
  const backend = startModels();
  Velsor.fileManager = new FileManager();
  Velsor.createFormatter = Formatter.createFormatter;
  createWorkspace();
  createWorkspaceProviders();
  return backend;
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
