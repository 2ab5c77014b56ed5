/*
 * Lets an extension offer audit categories and report their results, turning its calls into
 * requests for the server. A category gets its id here, and the start of an audit arrives as a
 * notification whose topic ends in that id. The listener then receives a run, bound to the result
 * id that came with the notification, and what it reports carries that id. The run ends with a
 * stop request, sent by done() or after an exception.
 */
import { AuditSeverity, Commands, Events } from '../messages.ts';
import { createEventSink } from './event-sink.ts';
import type { ExtensionServerClient } from './extension-server-client.ts';

/** One row of a result's details, with the rows below it. */
class AuditResultNode {
  /**
   * Posting a node clones its fields and drops its methods, so the server gets plain data, and a
   * child added after addResult() does not reach it.
   */
  readonly children: AuditResultNode[] = [];
  expanded = false;

  constructor(readonly contents: unknown[]) {}

  addChild(...contents: unknown[]): AuditResultNode {
    const child = new AuditResultNode(contents);
    this.children.push(child);
    return child;
  }
}

export function createAudits(client: ExtensionServerClient) {
  return {
    addCategory(displayName: string, resultCount?: number) {
      const id = `extension-audit-category-${client.nextObjectId()}`;
      if (resultCount !== undefined) {
        console.warn(
          'Passing resultCount to audits.addCategory() is deprecated. Use AuditResult.updateProgress() instead.',
        );
      }
      client.sendRequest({ command: Commands.AddAuditCategory, id, displayName, resultCount });
      return createCategory(client, id);
    },
  };
}

function createCategory(client: ExtensionServerClient, id: string) {
  return {
    onAuditStarted: createEventSink(client, Events.AuditStarted + id, (fire, resultId: string) => {
      const run = createRun(client, resultId);
      // This catches what a listener throws while it is being called, not what fails later in a
      // promise or a timer.
      try {
        fire(run);
      } catch (error) {
        console.error(`Uncaught exception in extension audit event handler: ${error}`);
        // The other categories' results are shown only when this one has ended.
        client.sendRequest({ command: Commands.StopAuditCategoryRun, resultId, hasFailed: true });
      }
    }),
  };
}

function createRun(client: ExtensionServerClient, resultId: string) {
  // The type is fixed first and the values come later: formatter('url')('a') gives { type: 'url',
  // arguments: ['a'] }.
  const formatter =
    (type: string) =>
    (...values: unknown[]) => ({ type, arguments: values });

  return {
    /** The details are a node, a value, or a list of values. */
    addResult(displayName: string, description: unknown, severity: string, details?: unknown): void {
      const fields = { displayName, description, severity, details: nodeOf(details) };
      client.sendRequest({ command: Commands.AddAuditResult, resultId, ...fields });
    },

    updateProgress(worked: number, totalWork: number): void {
      client.sendRequest({ command: Commands.UpdateAuditProgress, resultId, progress: worked / totalWork });
    },

    done(): void {
      client.sendRequest({ command: Commands.StopAuditCategoryRun, resultId });
    },

    get Severity() {
      return AuditSeverity;
    },

    createResult: (...contents: unknown[]) => new AuditResultNode(contents),
    /** The line counts from 1. */
    createResourceLink: (url: string, lineNumber?: number) =>
      formatter('resourceLink')(url, lineNumber && lineNumber - 1),
    createURL: formatter('url'),
    createSnippet: formatter('snippet'),
    createText: formatter('text'),
    createObject: formatter('object'),
    createNode: formatter('node'),
  };
}

/**
 * An array becomes the contents of one node, not a node for each value. Falsy values such as 0 are
 * kept, giving the contents [0].
 */
function nodeOf(details: unknown): AuditResultNode | undefined {
  if (details === undefined || details === null) return undefined;
  if (details instanceof AuditResultNode) return details;
  return new AuditResultNode(Array.isArray(details) ? details : [details]);
}
