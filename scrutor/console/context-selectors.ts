/*
 * Ties two combo boxes to the runtime model, so that its current execution context follows what is
 * selected. Two maps lead from the options back to their lists and contexts. Frames that come or
 * go and picks of a frame end in update, which reads the selected frame and fills the second box
 * afresh. A pick of a context goes straight to the model and is remembered in chosenContext, which
 * later updates look for.
 */
import { Velsor } from '../foundation/velsor.ts';
import type { ExecutionContext, FrameExecutionContextList } from '../runtime/execution-context.ts';
import { StatusBarComboBox } from '../ui/bar/status-bar-item.ts';

const className = 'console-context';

/**
 * Two lists to choose where commands run: a frame of the inspected page, and one of its contexts. They are
 * hidden while there is no frame, and the second one also while its frame has one context.
 */
export function createContextSelectors(): HTMLElement[] {
  const { runtimeModel } = Velsor;
  const frameSelector = new StatusBarComboBox(frameChosen, className);
  const contextSelector = new StatusBarComboBox(contextChanged, className);
  const lists = new Map<HTMLOptionElement, FrameExecutionContextList>();
  const contexts = new Map<HTMLOptionElement, ExecutionContext>();
  /** What the user has picked from the second list, for as long as it exists. */
  let chosenContext: ExecutionContext | undefined;

  for (const list of runtimeModel.contextLists()) addList(list);
  runtimeModel.addEventListener('FrameExecutionContextListAdded', ({ data }) => addList(data));
  runtimeModel.addEventListener('FrameExecutionContextListRemoved', ({ data }) => removeList(data));
  update();
  return [frameSelector.element, contextSelector.element];

  function addList(list: FrameExecutionContextList): void {
    const option = frameSelector.createOption(list.displayName, list.url);
    lists.set(option, list);
    list.addEventListener('ContextsUpdated', () => {
      option.textContent = list.displayName;
      option.title = list.url;
    });
    list.addEventListener('ContextAdded', () => {
      // A frame that is not selected needs nothing here: its contexts are read when it is chosen.
      if (selectedList() === list) update();
    });
    update();
  }

  function removeList(removed: FrameExecutionContextList): void {
    for (const [option, list] of lists) {
      if (list !== removed) continue;
      lists.delete(option);
      frameSelector.removeOption(option);
    }
    update();
  }

  function selectedList(): FrameExecutionContextList | undefined {
    const option = frameSelector.selectedOption();
    return option && lists.get(option);
  }

  function frameChosen(): void {
    // Otherwise the old pick would come back together with its frame. This way a chosen frame
    // starts with its first context.
    chosenContext = undefined;
    update();
  }

  function update(): void {
    const list = selectedList();
    frameSelector.element.classList.toggle('hidden', !list);
    const frameContexts = list?.executionContexts() ?? [];
    // With contexts A and B and B chosen, B stays current through updates; once it is gone, A
    // takes over.
    const current = frameContexts.find(context => context === chosenContext) ?? frameContexts[0];
    // A frame without contexts leaves the model's current one alone. Here only the lack of any
    // frame resets it.
    if (!list || current) runtimeModel.setCurrentExecutionContext(current);
    contextSelector.element.classList.toggle('hidden', !list || frameContexts.length === 1);
    contextSelector.removeOptions();
    contexts.clear();
    for (const context of frameContexts) {
      const option = contextSelector.createOption(context.name, String(context.id));
      option.selected = context === current;
      contexts.set(option, context);
    }
  }

  function contextChanged(): void {
    const option = contextSelector.selectedOption();
    chosenContext = option && contexts.get(option);
    runtimeModel.setCurrentExecutionContext(chosenContext);
  }
}
