import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';
import { forgetRequests } from './browserProcess';
import { type Cause, type Deed, Deeds } from './deeds';
import { judgeRequest } from './gateRules';
import { LearnedRequests } from './learnedRequests';
import { isReading, orderAddresses } from './requestEffect';
import { getKey, type PausedRequest, readRequest, type SentRequest } from './sentRequest';
import { isWaiting, type StoppedRequest, StoppedRequests } from './stoppedRequests';
import type { TypedTexts } from './typedTexts';

/** A request that waits for the user's answer. `key` identifies its content. */
export interface HeldRequest extends SentRequest {
  key: string;
}

/**
 * What can change something: pages, forms, scripts and beacons. Of pictures, styles and scripts only
 * addresses that may order something are paused, because pausing all of them slows pages down.
 */
const usualPatterns = [
  ...(['Document', 'XHR', 'Fetch', 'Ping', 'Other'] as const).map((resourceType) => ({
    resourceType,
  })),
  ...orderAddresses.map((urlPattern) => ({ urlPattern })),
];

/** Once a bot has typed a long text, the address of any picture may carry it away. */
const allPatterns = [{ urlPattern: '*' }];

/** Bodies from this length on must not add up in the memory of the engine. */
const MIN_LARGE_LENGTH = 100_000;

/** How long an approved request waits for the page to try it again, and then for its response. */
const RETRY_TIMEOUT_MS = 3000;
const RESPONSE_TIMEOUT_MS = 10_000;
/** Some pages try again at once, for ever. After this many times they have to wait. */
const MAX_FAST_REFUSALS = 10;
const REFUSAL_DELAY_MS = 1000;
/** Redirects follow soon, so that older ones can be forgotten. */
const MAX_SENT = 100;
/** More attempts of the same request, and more waiting requests, are refused at once. */
const [MAX_ATTEMPTS, MAX_WAITING] = [20, 50];
/** The total length of the bodies that wait, apart from the first one. */
const MAX_WAITING_LENGTH = 20_000_000;

/**
 * Decides about each request that the pages of a browser send. A request that needs the user's
 * approval waits in the browser until they answer.
 */
export class RequestGate {
  private readonly deeds = new Deeds();
  private readonly stopped: StoppedRequests;
  private learned = new LearnedRequests();
  private session: CDPSession | undefined;
  /** Approved requests, by their ids in the browser. Their redirects need no other approval. */
  private readonly sent = new Map<string, () => void>();
  private heldWaiters: (() => void)[] = [];

  constructor(
    file: string,
    private readonly typedTexts: TypedTexts,
    private readonly onRequestHeld: (threadId: string) => void,
  ) {
    this.stopped = new StoppedRequests(file);
    typedTexts.onLongText = () => this.startPausing();
  }

  /** Call it before the browser opens its first page, because earlier pages are not watched. */
  async connect(session: CDPSession): Promise<void> {
    this.learned = new LearnedRequests();
    this.deeds.clear();
    this.sent.clear();
    this.session = session;
    session.on('Fetch.requestPaused', (paused) => {
      this.handle(paused).catch((error) => {
        console.error(error);
        void this.fail(paused.requestId);
      });
    });
    await this.startPausing();
  }

  private async startPausing(): Promise<void> {
    const patterns = this.typedTexts.hasLongText ? allPatterns : usualPatterns;
    await this.session?.send('Fetch.enable', { patterns });
  }

  /** Chrome would send what is still waiting while it closes. The page may try again later. */
  async disconnect(): Promise<void> {
    const waiting = this.stopped.all.flatMap((one) => one.attempts.splice(0));
    await Promise.all(waiting.map((id) => this.fail(id)));
  }

  watch(page: Page, session: CDPSession): Promise<void> {
    return this.deeds.watch(page, session);
  }

  /** Call it before a bot or a person does something in a page. */
  onDeed(page: Page, deed: Deed): void {
    this.deeds.add(page, deed);
    const { kind, control } = deed;
    if (kind === 'look') return;
    this.stopped.remove((one) => one.state === 'refused' && one.control === control);
  }

  findHeld(threadId: string): HeldRequest[] {
    return this.findWaiting(threadId).flatMap(({ key, paused }) =>
      paused ? [{ ...readRequest(paused), key }] : [],
    );
  }

  /**
   * Whether the user must be asked about held requests. While a question is open, further requests
   * wait for its answer.
   */
  hasNewlyHeld(threadId: string): boolean {
    const isAsked = this.findWaiting(threadId).some(({ state }) => state === 'asked');
    return !isAsked && this.findHeld(threadId).length > 0;
  }

  /**
   * Returns the held requests that the user must be asked about. If the user was asked before and
   * the conversation went on without an approval, the held requests are refused.
   */
  takeForApproval(threadId: string): HeldRequest[] {
    const waiting = this.findWaiting(threadId);
    if (waiting.some(({ state }) => state === 'asked')) {
      this.refuse(threadId);
      return [];
    }
    for (const one of waiting) this.stopped.change(one, { state: 'asked' });
    return this.findHeld(threadId);
  }

  /** Resolves once another request waits for the user's answer. */
  waitForHeld(): Promise<void> {
    return new Promise((resolve) => {
      // Steps that have ended do not wait any more.
      this.heldWaiters = [...this.heldWaiters.slice(-9), resolve];
    });
  }

  /**
   * Sends exactly the approved requests, each once. Returns false if a page has given up its
   * request, or if it was refused because the conversation went on before the user agreed. The page
   * may then send that one again.
   */
  async release(threadId: string, keys: string[]): Promise<boolean> {
    const approved = this.stopped.all.filter(
      (one) => one.threadId === threadId && one.state !== 'approved' && keys.includes(one.key),
    );
    for (const { control } of approved) this.deeds.settle(threadId, control);
    const sent = await Promise.all(approved.map((one) => this.sendApproved(one)));
    return sent.length === keys.length && !sent.includes(false);
  }

  /** Refuses the held requests of a conversation. */
  refuse(threadId: string): void {
    for (const one of this.findWaiting(threadId)) {
      this.stopped.change(one, { state: 'refused', paused: undefined });
      for (const id of one.attempts.splice(0)) void this.fail(id);
    }
  }

  private findWaiting(threadId: string): StoppedRequest[] {
    return this.stopped.all.filter((one) => isWaiting(one) && one.threadId === threadId);
  }

  private async handle(paused: PausedRequest): Promise<void> {
    const { requestId: id, redirectedRequestId = '', resourceType } = paused;
    const onResponse = this.sent.get(id) ?? this.sent.get(redirectedRequestId);
    if (onResponse) {
      onResponse();
      this.sent.set(id, onResponse);
      return void this.continue(id);
    }
    if (resourceType === 'Document') this.deeds.onNavigation(paused);
    const sent = readRequest(paused);
    const page = sent.body.length > MIN_LARGE_LENGTH && this.deeds.findPage(paused);
    if (page) forgetRequests(page);
    let typed = this.typedTexts.findOpen(sent);
    if (isReading(sent) && !typed.threadId) return void this.continue(id);
    if (typed.threadId) {
      await this.typedTexts.settled;
      typed = this.typedTexts.findOpen(sent);
    }

    const cause = this.deeds.findCause(paused);
    const { deed, press, click } = cause;
    const { threadId = '', control = '' } = (deed ? (press ?? deed) : click) ?? {};
    if (this.answerLikeBefore(sent, paused, { ...cause, threadId, control })) return;
    const verdict = judgeRequest(sent, { ...cause, typed, learned: this.learned });
    if (verdict === 'learn') this.learned.add(sent, deed === undefined);
    if (verdict !== 'ask') return void this.continue(id);
    this.stop(sent, paused, { threadId: typed.threadId || threadId, control });
  }

  /** Returns false if the user has not been asked about this request, or presses the same anew. */
  private answerLikeBefore(
    sent: SentRequest,
    paused: PausedRequest,
    { deed, hasNewPress, threadId, control }: Cause & { threadId: string; control: string },
  ): boolean {
    const stopped = this.stopped.find(sent, threadId, (one) => {
      const isSamePress =
        one.state === 'approved' && one.threadId === threadId && one.control === control;
      return hasNewPress(one.order) && !isSamePress;
    });
    if (!stopped) return false;
    // After a restart of the engine, only the exact content is known to be what the card showed.
    const isApproved =
      stopped.state === 'approved' && (stopped.paused || stopped.key === getKey(sent));
    // What a person sends is never replaced by what was approved before.
    const isByPerson = deed?.threadId === '' && hasNewPress(stopped.order);
    if (!isApproved) this.stopAgain(stopped, sent, paused);
    else if (isByPerson) this.stopped.remove((one) => one === stopped);
    else void this.sendOnce(stopped, paused.requestId);
    return !isApproved || !isByPerson;
  }

  private stop(
    sent: SentRequest,
    paused: PausedRequest,
    cause: { threadId: string; control: string },
  ): void {
    const waiting = this.stopped.all.filter(isWaiting);
    const lengths = waiting.map((one) => one.paused?.request.postData?.length ?? 0);
    const length = lengths.reduce((sum, one) => sum + one, sent.body.length);
    // Nobody can read so much, and the engine has to keep it.
    const isTooMuch = waiting.length > 0 && length > MAX_WAITING_LENGTH;
    if (isTooMuch || waiting.length >= MAX_WAITING) return void this.fail(paused.requestId);
    const stopped = this.stopped.add(sent, { ...cause, order: this.deeds.latest, paused });
    stopped.attempts.push(paused.requestId);
    for (const resolve of this.heldWaiters.splice(0)) resolve();
    this.onRequestHeld(cause.threadId);
  }

  /** Another attempt of a stopped request waits with the earlier ones, or is refused like them. */
  private stopAgain(stopped: StoppedRequest, sent: SentRequest, paused: PausedRequest): void {
    const { attempts } = stopped;
    attempts.push(paused.requestId);
    if (attempts.length > MAX_ATTEMPTS) void this.fail(attempts.shift() ?? '');
    if (stopped.state === 'refused') {
      stopped.refusals += 1;
      const refuse = () => void this.fail(attempts.shift() ?? '');
      if (stopped.refusals <= MAX_FAST_REFUSALS) refuse();
      else setTimeout(refuse, REFUSAL_DELAY_MS).unref();
    }
    if (stopped.paused || stopped.state === 'refused') return;
    // The engine was restarted and has forgotten the content. If this one is different, the user
    // is asked about it anew.
    const key = getKey(sent);
    const state = key === stopped.key ? stopped.state : 'held';
    this.stopped.change(stopped, { paused, key, state });
    if (state === 'held') this.onRequestHeld(stopped.threadId);
  }

  private async sendApproved(stopped: StoppedRequest): Promise<boolean> {
    if (stopped.paused) this.typedTexts.approveIn(readRequest(stopped.paused));
    const attempts = stopped.attempts.splice(0).reverse();
    this.stopped.approve(stopped);
    // A page that tries again and again would soon give up the latest attempt too, and never learn
    // that it was sent. The next one has more time.
    if (attempts.length > 1) await this.waitForRetry(stopped);
    for (const id of attempts) await this.sendOnce(stopped, id);
    if (attempts.length <= 1) await this.waitForRetry(stopped);
    await stopped.sending;
    return !this.stopped.all.includes(stopped);
  }

  private async waitForRetry(stopped: StoppedRequest): Promise<void> {
    const deadline = performance.now() + RETRY_TIMEOUT_MS;
    while (this.stopped.all.includes(stopped) && performance.now() < deadline) await wait(50);
  }

  /**
   * Sends what the user has agreed to in place of an attempt, whose ids and times may be different.
   * Waits for the response, so that the page can show the result.
   */
  private sendOnce(stopped: StoppedRequest, id: string): Promise<unknown> {
    if (!this.stopped.all.includes(stopped)) return this.fail(id);
    this.stopped.remove((one) => one === stopped);
    stopped.sending = this.sendAs(stopped, id);
    return stopped.sending;
  }

  private async sendAs(stopped: StoppedRequest, id: string): Promise<void> {
    const response = new Promise<void>((resolve) => this.sent.set(id, resolve));
    for (const oldest of this.sent.keys()) if (this.sent.size > MAX_SENT) this.sent.delete(oldest);
    const { paused } = stopped;
    const content = paused && paused.requestId !== id ? copyContent(paused) : {};
    const isSent = await this.continue(id, { ...content, interceptResponse: true });
    if (isSent) await Promise.race([response, wait(RESPONSE_TIMEOUT_MS, null, { ref: false })]);
    else this.stopped.approve(stopped);
  }

  /** Returns false if the page has given the request up. */
  private continue(requestId: string, changes: object = {}): Promise<boolean> {
    return this.answer('Fetch.continueRequest', { requestId, ...changes });
  }

  private fail(requestId: string): Promise<boolean> {
    return this.answer('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }

  private async answer(
    method: 'Fetch.continueRequest' | 'Fetch.failRequest',
    fields: { requestId: string; errorReason?: 'Aborted' },
  ): Promise<boolean> {
    try {
      await this.session?.send(method as 'Fetch.continueRequest', fields);
      return true;
    } catch {
      return false;
    }
  }
}

/** The contents of files are not known here, so such a form is sent as the page fills it now. */
function copyContent({ request }: PausedRequest): object {
  const { method, url, headers, postDataEntries = [] } = request;
  if (postDataEntries.some(({ bytes }) => bytes === undefined)) return {};
  const body = postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'));
  return {
    ...{ method, url },
    headers: Object.entries(headers).map(([name, value]) => ({ name, value })),
    ...(body.length > 0 && { postData: Buffer.concat(body).toString('base64') }),
  };
}
