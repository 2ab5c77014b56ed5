import type { FormatterTable } from '../../audits/results/audit-formatters.ts';
import { UIString } from '../../foundation/text/ui-string.ts';
import { appendNodeTree } from '../../nodes/node-tree.ts';
import { RemoteObject } from '../../runtime/objects/remote-object.ts';
import { evaluate, evaluateOptionsOf } from '../server/evaluate.ts';
import { Refusal } from '../server/extension-status.ts';
import { Fields } from '../server/fields.ts';
import { createValueSection } from '../views/value-section.ts';

/**
 * The records that show something of the inspected page. They ask it as soon as the result arrives, and give a
 * block that is filled when it answers; after a failure that stays empty.
 */
export const ExtensionAuditFormatters: FormatterTable<{ origin: string }> = {
  object(expression, title, evaluateOptions) {
    return evaluateInto(this.origin, { expression, evaluateOptions }, (block, object) =>
      block.append(createValueSection(object, typeof title === 'string' ? title : undefined).element),
    );
  },

  node(expression, evaluateOptions) {
    return evaluateInto(this.origin, { expression, evaluateOptions }, (block, object) =>
      appendNodeTree(block, object, () => {}),
    );
  },
};

function evaluateInto(
  origin: string,
  record: { expression: unknown; evaluateOptions: unknown },
  fill: (block: HTMLElement, object: RemoteObject) => void,
): HTMLElement {
  const block = document.createElement('div');
  const fields = new Fields(record);
  try {
    const expression = fields.required('expression', 'string');
    evaluate(expression, false, false, evaluateOptionsOf(fields), origin, (_error, result, wasThrown) => {
      if (result && !wasThrown) fill(block, RemoteObject.fromPayload(result));
    });
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // One bad value does not cost the result its other lines.
    block.textContent = UIString('(invalid value)');
  }
  return block;
}
