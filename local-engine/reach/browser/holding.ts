import type { BrowserContext, Request, Route } from 'playwright-core';
import { type KnownRequest, OwnRequests, readRequest } from './ownRequests';
import type { Sequel } from './sending';
import { effectOf, ordersByName } from './sentRequest';

interface Held {
  threadId: string;
  isAsked?: true;
  route: Route;
  request: KnownRequest;
}

/** What a page sends later does not come from the press. */
const HOLDS_FOR = 30_000;
const ANSWERS_WITHIN = 10_000;
/** How long a yes waits for a page that has to send the same anew. */
const AGREED_FOR = 5 * 60_000;
const ALL = '**/*';

/** Keeps back what pages send away to change something because a bot has pressed something in them,
 * until its user agrees. */
export class Holding {
  private isOn = false;
  private sequel: Sequel = 'anything';
  private threadId = '';
  private held: Held[] = [];
  private isRouted = false;
  private isOver?: NodeJS.Timeout;
  private whenHeld = () => {};
  private readonly own: OwnRequests;
  /** Until when the user agrees to what the page has not waited for. */
  private readonly agreed = new Map<string, number>();
  /** What was broken off: pages like to try again by themselves. */
  private readonly refused = new Set<string>();

  constructor(private readonly context: BrowserContext) {
    this.own = new OwnRequests(context);
    // A request knows that its page has given it up only while somebody listens.
    context.on('requestfailed', () => {});
  }

  /** A bot is about to press something without a yes. */
  async hold(threadId: string, sequel: Sequel = 'anything'): Promise<void> {
    this.threadId = threadId;
    this.sequel = sequel;
    this.isOn = true;
    this.own.begin();
    this.refused.clear();
    this.endLater();
    if (this.isRouted) return;
    this.isRouted = true;
    await this.context.route(ALL, this.meet);
  }

  /** A bot leaves the page, which may say farewell to its counters. */
  leave(): void {
    this.sequel = 'more';
  }

  /** A bot has opened a page, which may send what it likes. */
  read(): void {
    this.isOn = false;
    this.own.isUntouched = true;
  }

  /** From now on everything passes: a person acts, or has agreed to what the bot does. */
  free(): void {
    this.isOn = false;
    this.own.begin();
    this.refused.clear();
  }

  /** What waits for a yes in a conversation. */
  of(threadId: string): KnownRequest[] {
    return this.held.filter((one) => one.threadId === threadId).map(({ request }) => request);
  }

  /** What the user has to be asked about now. Where they were asked before, the conversation goes on
   * without their yes: nothing that came of that press is sent any more. */
  takeUp(threadId: string): KnownRequest[] {
    const own = this.held.filter((one) => one.threadId === threadId);
    if (own.some(({ isAsked }) => isAsked)) {
      void this.drop(threadId);
      return [];
    }
    for (const one of own) one.isAsked = true;
    return own.map(({ request }) => request);
  }

  /** Resolves as soon as something is held. */
  next(): Promise<void> {
    return new Promise((resolve) => {
      this.whenHeld = resolve;
    });
  }

  /** Sends exactly what the user has agreed to; what follows from it only if that is allowed too.
   * Gives false when the page has given it up meanwhile; then it may send the same once more. */
  async letGo(threadId: string, keys: string[], isAllowed: boolean): Promise<boolean> {
    await this.hold(threadId);
    if (isAllowed) this.free();
    const meant = this.held.filter(({ request }) => keys.includes(request.key));
    this.held = this.held.filter((one) => !meant.includes(one));
    const waiting = meant.filter(({ route }) => route.request().failure() === null);
    const left = new Set(keys);
    for (const { request } of waiting) left.delete(request.key);
    for (const key of left) this.agreed.set(key, Date.now() + AGREED_FOR);
    await Promise.all(waiting.map(({ route }) => this.send(route)));
    return left.size === 0;
  }

  /** Nothing that waits leaves any more; without a conversation, nothing at all. */
  async drop(threadId?: string): Promise<void> {
    const isMeant = (one: Held) => threadId === undefined || one.threadId === threadId;
    const dropped = this.held.filter(isMeant);
    this.held = this.held.filter((one) => !isMeant(one));
    for (const { request } of dropped) this.refused.add(request.key);
    await Promise.all(dropped.map(({ route }) => route.abort('aborted').catch(() => {})));
  }

  private endLater(): void {
    clearTimeout(this.isOver);
    this.isOver = setTimeout(() => void this.end().catch(() => {}), HOLDS_FOR).unref();
  }

  /** Pages are faster when nobody looks at each of their requests. */
  private async end(): Promise<void> {
    this.isOn = false;
    // The browser would send what is still held, and a page what was broken off.
    const isNeeded = this.held.length > 0 || this.refused.size > 0;
    this.refused.clear();
    if (isNeeded) return this.endLater();
    this.isRouted = false;
    await this.context.unroute(ALL, this.meet);
  }

  private readonly meet = async (route: Route, request: Request): Promise<void> => {
    if (!this.isOn && this.refused.size === 0) return this.pass(route);
    const sent = readRequest(request);
    if (this.refused.has(sent.key)) return route.abort('aborted').catch(() => {});
    if (!this.isOn || this.mayPass(request, sent)) return this.pass(route);
    this.held.push({ threadId: this.threadId, route, request: sent });
    this.whenHeld();
  };

  private mayPass(request: Request, sent: KnownRequest): boolean {
    const effect = effectOf(sent);
    if (effect === 'none' || (this.sequel === 'more' && !ordersByName(sent))) return true;
    // Many pages fetch the next one by a request that has no name for it.
    if (this.sequel === 'page' && effect === 'unclear') return true;
    return this.own.has(request, sent) || this.isAgreed(sent);
  }

  private isAgreed({ key }: KnownRequest): boolean {
    const until = this.agreed.get(key) ?? 0;
    this.agreed.delete(key);
    return until > Date.now();
  }

  private async pass(route: Route): Promise<void> {
    this.own.follow(route.request());
    await route.continue().catch(() => {});
  }

  /** Sends what was held, and waits for the answer, which the page shows. */
  private async send(route: Route): Promise<void> {
    await this.pass(route);
    const answer = route.request().response();
    const late = new Promise((resolve) => setTimeout(resolve, ANSWERS_WITHIN).unref());
    await Promise.race([answer.catch(() => null), late]);
  }
}
