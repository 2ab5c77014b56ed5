import { Velsor } from '../../foundation/velsor.ts';
import {
  type EventTable,
  notifications,
  type VelsorEvent,
  type VelsorObject,
} from '../../foundation/velsor-object.ts';
import { HAREntry } from '../../network/har/har-entry.ts';
import { Events } from '../messages.ts';
import { consoleMessageRecord, resourceRecord, sourceSelectionRecord } from './records.ts';
import type { RequestIds } from './request-ids.ts';
import type { TopicSource } from './subscriptions.ts';

/** Where the topics come from that are no doing of an extension's own views. */
export function topicSources(requestIds: RequestIds): Map<string, TopicSource> {
  const { networkManager, workspace } = Velsor;
  return new Map([
    [
      Events.ConsoleMessageAdded,
      relay(Velsor.console, 'console-message-added', message => [consoleMessageRecord(message)]),
    ],
    [
      Events.NetworkRequestFinished,
      relay(networkManager, 'RequestFinished', request => [
        requestIds.idOf(request),
        new HAREntry(request).build(),
      ]),
    ],
    [Events.ResourceAdded, relay(workspace, 'UISourceCodeAdded', file => [resourceRecord(file)])],
    [
      Events.ResourceContentCommitted,
      relay(workspace, 'UISourceCodeContentCommitted', ({ uiSourceCode, content }) => [
        resourceRecord(uiSourceCode),
        content,
      ]),
    ],
    [`${Events.PanelObjectSelected}elements`, relay(notifications, 'SelectedNodeChanged', () => [])],
    [
      `${Events.PanelObjectSelected}sources`,
      relay(notifications, 'SelectionChanged', range => [sourceSelectionRecord(range)]),
    ],
    [Events.TimelineEventRecorded, recordTimeline],
  ]);
}

function relay<Table extends EventTable, Type extends keyof Table & string>(
  sender: VelsorObject<Table>,
  eventType: Type,
  valuesOf: (data: Table[Type]) => unknown[],
): TopicSource {
  return post => {
    const listener = ({ data }: VelsorEvent<Table[Type]>) => post(...valuesOf(data));
    sender.addEventListener(eventType, listener);
    return () => sender.removeEventListener(eventType, listener);
  };
}

/** The manager counts who has started it, so this and a recording of the panel do not end each other. */
const recordTimeline: TopicSource = post => {
  const { timelineManager } = Velsor;
  const stopListening = relay(timelineManager, 'TimelineEventRecorded', record => [record])(post);
  timelineManager.start();
  return () => {
    timelineManager.stop();
    stopListening();
  };
};
