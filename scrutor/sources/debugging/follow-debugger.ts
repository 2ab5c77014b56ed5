import { Velsor } from '../../foundation/velsor.ts';
import type { Panel } from '../../shell/panel.ts';
import { shelterFocus } from '../../ui/input/typing.ts';
import type { DebuggerPanes } from './debugger-panes.ts';
import type { DebuggerSidebar } from './debugger-sidebar.ts';
import type { ExecutionLine } from './execution-line.ts';
import type { PauseHandler } from './pause-handler.ts';

/**
 * From now on a pause brings the panel to the front with its sidebar and its line, and a frame that is chosen in the
 * call stack becomes the debugger's. A pause that is there already is shown.
 */
export function followDebugger(
  panel: Panel & { sidebarPanes: DebuggerPanes },
  pauseHandler: PauseHandler,
  line: ExecutionLine,
  sidebar: DebuggerSidebar,
): void {
  const { debuggerModel, scrutorView } = Velsor;
  debuggerModel.addEventListener('DebuggerPaused', () => scrutorView.setCurrentPanel(panel));
  pauseHandler.addEventListener('PauseShown', () => {
    line.clear();
    sidebar.showAndLock();
  });
  pauseHandler.addEventListener('CallFrameShown', ({ data }) => {
    line.follow(data);
    // The line may have brought another file to the front than the one that was being written.
    shelterFocus(panel.element);
  });
  pauseHandler.addEventListener('Cleared', line.clear, line);
  pauseHandler.addEventListener('Resumed', sidebar.unlock, sidebar);
  panel.sidebarPanes.callstack.addEventListener('CallFrameSelected', ({ data }) =>
    debuggerModel.setSelectedCallFrame(data),
  );
  pauseHandler.showPresentState();
}
