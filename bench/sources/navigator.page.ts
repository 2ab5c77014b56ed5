import { createScriptModels } from '../../scrutor/debugger/create-script-models.ts';
import { Velsor } from '../../scrutor/foundation/velsor.ts';
import { startModels, type TestBackend } from '../../scrutor/network/testing.ts';
import { SourcesNavigator } from '../../scrutor/sources/navigator/sources-navigator.ts';
import { startWorkspace } from '../../scrutor/workspace/testing.ts';
import { heapSize } from '../heap-size.ts';
import { frameTree } from './many-files.ts';

/** The bytes that the frame tree takes without a workspace. */
export function resourcesAlone(): number {
  return growthByLoading(startModels());
}

/** The bytes that it takes with a file for each resource, listed in a navigator. */
export function resourcesAsFiles(): number {
  const backend = startWorkspace();
  createScriptModels();
  const navigator = new SourcesNavigator();
  Velsor.workspace.addEventListener('UISourceCodeAdded', ({ data }) => navigator.addUISourceCode(data));
  return growthByLoading(backend);
}

function growthByLoading(backend: TestBackend): number {
  const before = heapSize();
  backend.answer('Page.getResourceTree', frameTree());
  return heapSize() - before;
}
