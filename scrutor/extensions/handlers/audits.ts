import type { AuditsPanel } from '../../audits/audits-panel.ts';
import { Piece } from '../../foundation/piece.ts';
import { constrain } from '../../foundation/text/numbers.ts';
import { Velsor } from '../../foundation/velsor.ts';
import type { ClientObjects } from '../server/client-objects.ts';
import type { ExtensionRequest, Handlers } from '../server/extension-request.ts';
import { ExtensionStatus } from '../server/extension-status.ts';
import type { Subscriptions } from '../server/subscriptions.ts';

type CategoryCode = typeof import('../audits/extension-audit-category.ts');

/** Categories of the Audits panel, and their runs. */
export function auditHandlers(objects: ClientObjects, subscriptions: Subscriptions) {
  /** Comes with the first category; until then there is no run. */
  let code: CategoryCode | undefined;
  const piece = new Piece(async () => {
    code = await import('../audits/extension-audit-category.ts');
    return code;
  });
  const runOf = (request: ExtensionRequest) =>
    objects.find(request.required('resultId', 'string'), request.origin, code?.ExtensionAuditCategoryResults);

  return {
    _onAddAuditCategory(request) {
      const { scrutorView } = Velsor;
      const { origin } = request;
      const id = request.required('id', 'string');
      const displayName = request.required('displayName', 'string');
      const record = { id, displayName, origin, resultCount: request.optional('resultCount', 'number') };
      if (!scrutorView.panelDescriptor('audits')) return ExtensionStatus.E_NOTFOUND('audits');
      return request.runAfter<AuditsPanel>(
        (arrived, failed) => piece.use(() => scrutorView.withPanel('audits', arrived, failed), failed),
        panel => {
          if (panel.getCategory(id)) return ExtensionStatus.E_EXISTS(id);
          const make = () => new code!.ExtensionAuditCategory(record, objects, subscriptions);
          const category = objects.createFor(request, id, make);
          panel.addCategory(category);
          request.port.whenGone(() => {
            category.breakOffRuns();
            panel.removeCategory(id);
          });
          return undefined;
        },
      );
    },

    _onAddAuditResult(request) {
      const auditRun = runOf(request);
      try {
        auditRun.addResult(
          request.required('displayName', 'string'),
          request.value('description'),
          request.value('severity'),
          request.value('details'),
        );
      } catch (error) {
        auditRun.isWhole = false;
        throw error;
      }
      return ExtensionStatus.OK();
    },

    _onUpdateAuditProgress(request) {
      // Nothing done of nothing is not a number.
      runOf(request).updateProgress(constrain(request.required('progress', 'number') || 0, 0, 1));
    },

    _onStopAuditCategoryRun(request) {
      const auditRun = runOf(request);
      if (request.flag('hasFailed')) auditRun.breakOff();
      else auditRun.done();
    },
  } satisfies Partial<Handlers>;
}
