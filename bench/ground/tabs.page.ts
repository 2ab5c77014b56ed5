import '../../scrutor/ui/theme.css';
import { endBatchUpdate, startBatchUpdate } from '../../scrutor/ui/text/batch-update.ts';
import { TabbedPane } from '../../scrutor/ui/view/tabs/tabbed-pane.ts';
import { View } from '../../scrutor/ui/view/view.ts';

/** A pane takes all its tabs in one batch, and then loses half its room. Both relayouts lie between marks. */
export function addAndResize(count: number): void {
  const pane = new TabbedPane();
  pane.markAsRoot();
  pane.shrinkableTabs = true;
  startBatchUpdate();
  pane.show(document.body);
  for (let index = 0; index < count; index++) pane.appendTab(`${index}`, `file-${index}.js`, new View());
  marked(`${count} new`, endBatchUpdate);
  pane.element.style.width = '50%';
  marked(`${count} resized`, () => pane.doResize());
  pane.detach();
}

function marked(name: string, work: () => void): void {
  performance.mark(name);
  work();
  performance.mark(name);
}
