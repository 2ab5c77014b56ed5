/*
 * Answers what a window asks about remote objects and announces the execution contexts of the
 * frames. A handle is resolved through the page's shared object table, and what is found goes back
 * through the same table, in the group of the object it came from. Functions sent by the window
 * are not run: their source text is the key to a prepared counterpart. A reload drops the handles
 * first and then announces fresh contexts as the frames come in.
 */
import { touchHandlersScript } from '../../../scrutor/dom/page-functions.ts';
import type { RemoteObjectPayload } from '../../../scrutor/runtime/objects/remote-payload.ts';
import { type Frame, frames, mainFrame, reviewsFrame } from '../../recording/home-page/frames.ts';
import { type Commands, type Domain, type LoadStage, refuse } from '../domain.ts';
import { pageFunctions } from '../page-functions.ts';
import type { ShopPage } from '../shop-page.ts';
import { chainOf, membersOf, PageObject } from './values.ts';

/** What a caller may say about the form of a result. */
export interface ResultForm {
  objectGroup?: string;
  returnByValue?: boolean;
  generatePreview?: boolean;
}

interface CallArgument {
  value?: unknown;
  objectId?: string;
}

export const noScripts = 'This page runs no scripts';

/** The frames' execution contexts, and everything that is asked of a remote object. */
export class RuntimeDomain implements Domain {
  #isEnabled = false;
  /**
   * Goes on counting over reloads, so a frame gets a new context id each time it is announced.
   */
  #contexts = 0;

  readonly commands: Commands = {
    'Runtime.enable': () => {
      this.#isEnabled = true;
      // Contexts announced before this command were not sent, so the window learns of the frames
      // here.
      for (const frame of frames) this.#announceContext(frame);
    },
    'Runtime.getProperties': ({ objectId, ownProperties, accessorPropertiesOnly }) => {
      // The group is passed on to the property values, so that releasing it frees them together
      // with their owner.
      const { object, group } = this.page.objects.find(objectId);
      // The page has no getters.
      return { result: accessorPropertiesOnly ? [] : this.#properties(object, group, ownProperties) };
    },
    'Runtime.callFunctionOn': ({ objectId, functionDeclaration, arguments: given = [], ...form }) => {
      const { objects } = this.page;
      const { object, group } = objects.find(objectId);
      // The text has to match a known function exactly; any other source is refused.
      const rehearsal = pageFunctions.get(functionDeclaration) ?? refuse(noScripts);
      // An argument with a handle stands for the held object; without one its plain value is
      // taken.
      const values = (given as CallArgument[]).map(({ value, objectId }) =>
        objectId ? objects.find(objectId).object : value,
      );
      // The group comes last and so overrides one named by the caller: the result lives as long as
      // the object it was asked of.
      return { result: this.result(rehearsal(object, values, this.page), { ...form, objectGroup: group }) };
    },
    'Page.addScriptToEvaluateOnLoad': ({ scriptSource }) =>
      scriptSource === touchHandlersScript ? { identifier: 'touch' } : refuse(noScripts),
    'Runtime.releaseObject': ({ objectId }) => this.page.objects.release(objectId),
    'Runtime.releaseObjectGroup': ({ objectGroup }) => this.page.objects.releaseGroup(objectGroup),
  };

  constructor(private readonly page: ShopPage) {}

  result(value: unknown, { objectGroup, returnByValue, generatePreview }: ResultForm): RemoteObjectPayload {
    if (!returnByValue) return this.page.objects.wrap(value, objectGroup, generatePreview);
    // Sent by value, a PageObject shrinks to an empty record, and no handle is created.
    const plain = value instanceof PageObject ? {} : value;
    return { type: typeof plain as RemoteObjectPayload['type'], value: plain };
  }

  reloading(stage: LoadStage): void {
    if (stage === 'leaving') this.page.objects.releaseAll();
    if (stage === 'entered') this.#announceContext(mainFrame);
    if (stage === 'framed') this.#announceContext(reviewsFrame);
  }

  #announceContext({ id: frameId }: Frame): void {
    if (!this.#isEnabled) return;
    const context = { id: ++this.#contexts, isPageContext: true, name: '', frameId };
    this.page.send('Runtime.executionContextCreated', { context });
  }

  #properties(object: object, group: string | undefined, ownOnly = false): object[] {
    // The chain starts with the object itself, so its second entry is the direct prototype, or
    // undefined if there is none.
    const [, prototype] = chainOf(object);
    const found = new Map<string, object>();
    const add = (name: string, value: unknown, isOwn: boolean, enumerable: boolean) => {
      // The chain runs from the object outwards, so the first owner of a name wins, as an own
      // member hides an inherited one. Returning before the wrap also avoids a handle that nobody
      // would receive.
      if (found.has(name)) return;
      const payload = this.page.objects.wrap(value, group);
      found.set(name, { name, value: payload, writable: true, configurable: true, enumerable, isOwn });
    };
    for (const owner of ownOnly ? [object] : chainOf(object)) {
      for (const [name, value] of membersOf(owner))
        add(name, value, owner === object, !Array.isArray(owner) || name !== 'length');
    }
    // Only the own listing needs this link; the full one already contains the inherited members.
    if (ownOnly && prototype) add('__proto__', prototype, true, false);
    return [...found.values()];
  }
}
