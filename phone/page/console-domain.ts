/*
 * Sends two console messages, an error with its stack and a logged page node, when the console is
 * first enabled and again after each load while it is enabled. Before the page leaves, the old
 * messages are reported as cleared.
 */
import { placeInApp } from '../recording/home-page/scripts.ts';
import { NodeObject } from './document/node-object.ts';
import type { Commands, Domain, LoadStage } from './domain.ts';
import type { ShopPage } from './shop-page.ts';

/** What the page writes to the console at each load. */
export class ConsoleDomain implements Domain {
  #isEnabled = false;

  readonly commands: Commands = {
    'Console.enable': () => {
      // Enabling twice must not show the messages twice.
      if (!this.#isEnabled) this.#write();
      this.#isEnabled = true;
    },
  };

  constructor(private readonly page: ShopPage) {}

  reloading(stage: LoadStage): void {
    if (!this.#isEnabled) return;
    if (stage === 'leaving') this.page.send('Console.messagesCleared', {});
    if (stage === 'loaded') this.#write();
  }

  #write(): void {
    const stackTrace = [placeInApp('step17'), placeInApp('step412')];
    // The error is placed where the top frame of its stack stands.
    const [{ url, lineNumber: line, columnNumber: column }] = stackTrace;
    const text = "Uncaught TypeError: Cannot read property 'total' of undefined";
    this.#add({ source: 'javascript', level: 'error', text, url, line, column, stackTrace });

    const { objects, document } = this.page;
    // The node falls back to the root of the document if no card is found.
    const values = ['Bag of the day:', new NodeObject(document.tree.find('.card') ?? document.tree.root)];
    // Wrapped as one group, "console", apart from the objects of other groups.
    const parameters = values.map(value => objects.wrap(value, 'console'));
    this.#add({ source: 'console-api', level: 'log', text: values[0], parameters });
  }

  #add(fields: object): void {
    // The given fields come last, so they would win over these defaults.
    const message = { type: 'log', repeatCount: 1, timestamp: this.page.now(), ...fields };
    this.page.send('Console.messageAdded', { message });
  }
}
