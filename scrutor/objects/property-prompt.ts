import { Velsor } from '../foundation/velsor.ts';
import { TextPrompt } from '../grids/prompt/text-prompt.ts';

/** The field in which the value of a row is edited; the page's own names complete what is typed. */
export class ObjectPropertyPrompt extends TextPrompt {
  constructor(asBlock: boolean) {
    super((proxyElement, wordRange, force, completionsReady) =>
      Velsor.runtimeModel.completionsForTextPrompt(proxyElement, wordRange, force, completionsReady),
    );
    this.setSuggestBoxEnabled('generic-suggest');
    if (asBlock) this.renderAsBlock();
  }
}
