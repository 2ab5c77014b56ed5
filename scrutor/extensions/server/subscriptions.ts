import { Events, type SearchAction } from '../messages.ts';
import type { ExtensionPort } from './extension-port.ts';

/** Begins to post a topic's values, and returns what ends that. */
export type TopicSource = (post: (...values: unknown[]) => void) => () => void;

interface Subscription {
  /** A port that has subscribed twice stands here twice. */
  ports: ExtensionPort[];
  stopSource?: () => void;
}

/** Who listens to which topic. A topic's source runs only while somebody does. */
export class Subscriptions {
  private readonly _subscribers = new Map<string, Subscription>();
  /** By the topic that says so. */
  private readonly _shownViews = new Map<string, () => number | undefined>();

  constructor(private readonly _sources: ReadonlyMap<string, TopicSource>) {}

  hasSubscribers(topic: string): boolean {
    return this._subscribers.has(topic);
  }

  /**
   * Until the port unsubscribes, or its page has gone. Of a view that is on screen already it hears at once: after a
   * reload that may come before the extension can listen.
   */
  subscribe(topic: string, port: ExtensionPort): void {
    this._add(topic, port);
    const frameIndex = this._shownViews.get(topic);
    if (frameIndex) port.post({ command: `notify-${topic}`, arguments: [frameIndex()] });
    port.whenGone(() => this.unsubscribe(topic, port));
  }

  private _add(topic: string, port: ExtensionPort): void {
    const running = this._subscribers.get(topic);
    if (running) {
      running.ports.push(port);
      return;
    }
    const subscription: Subscription = { ports: [port] };
    this._subscribers.set(topic, subscription);
    subscription.stopSource = this._sources.get(topic)?.((...values) => this.post(topic, ...values));
  }

  /** Ends all of the port's subscriptions to the topic. */
  unsubscribe(topic: string, port: ExtensionPort): void {
    const subscription = this._subscribers.get(topic);
    if (!subscription) return;
    subscription.ports = subscription.ports.filter(other => other !== port);
    if (subscription.ports.length) return;
    this._subscribers.delete(topic);
    subscription.stopSource?.();
  }

  post(topic: string, ...values: unknown[]): void {
    for (const port of this._subscribers.get(topic)?.ports ?? [])
      port.post({ command: `notify-${topic}`, arguments: values });
  }

  notifySearchAction(panelId: string, action: SearchAction, searchString?: string): void {
    this.post(Events.PanelSearch + panelId, action, searchString);
  }

  /** Without an index, the view shows no page. */
  notifyViewShown(identifier: string, frameIndex: () => number | undefined = () => undefined): void {
    this._shownViews.set(Events.ViewShown + identifier, frameIndex);
    this.post(Events.ViewShown + identifier, frameIndex());
  }

  notifyViewHidden(identifier: string): void {
    this._shownViews.delete(Events.ViewShown + identifier);
    this.post(Events.ViewHidden + identifier);
  }

  notifyButtonClicked(identifier: string): void {
    this.post(Events.ButtonClicked + identifier);
  }
}
