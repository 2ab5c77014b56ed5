import { textOf } from '../../protocol/foreign.ts';
import type { EvaluationResult } from '../messages.ts';
import { evaluate, evaluateOptionsOf } from '../server/evaluate.ts';
import type { Handlers } from '../server/extension-request.ts';
import { ExtensionStatus } from '../server/extension-status.ts';

export function evaluationHandlers() {
  return {
    _onEvaluateOnInspectedPage(request) {
      const expression = request.required('expression', 'string');
      const options = evaluateOptionsOf(request);
      return evaluate(expression, true, true, options, request.origin, (error, result, wasThrown) => {
        if (!result) return request.answer(ExtensionStatus.E_PROTOCOLERROR(error));
        const outcome: EvaluationResult = wasThrown
          ? { isException: true, value: result.description ?? textOf(result.value) }
          : { value: result.value };
        request.answer(outcome);
      });
    },
  } satisfies Partial<Handlers>;
}
