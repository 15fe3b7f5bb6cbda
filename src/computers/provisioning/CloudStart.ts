/*
 * Drives the request for a cloud computer and publishes its progress through a store. start()
 * either sends a request or, after a stall, hands over to check(), which reads the known tenant
 * first and repeats the request only if that gives nothing. While a request is pending, a known
 * tenant is polled alongside it; an unfinished answer is followed by a few more reads. After each
 * await the code compares its attempt number with the shared counter, so that a newer attempt or
 * end() makes older work stop without touching the store.
 */
import { EngineError } from '../../engine/errors';
import { newUuid } from '../../engine/newUuid';
import { createStore } from '../../engine/store';
import {
  type CloudProvisionState,
  isTenantId,
  PROVISION_TIMEOUT_MS,
  provisionCloudComputer,
  readTenant,
} from './provisionApi';

const POLL_MS = 600;
/**
 * At 600 ms per wait, 300 reads span at least 180 seconds, as long as PROVISION_TIMEOUT_MS allows
 * the request itself to take.
 */
const READS_WHILE_RUNNING = 300;
/**
 * Three reads add about 1.8 seconds of waiting before the state is reported as a timeout.
 */
const READS_AFTERWARDS = 3;

export interface CloudStartState {
  shown: CloudProvisionState | null;
  /** Empty where the screen has words of its own. */
  error: string | null;
  /**
   * Not a failure: the outcome is unknown. While this is set, start() checks the existing request
   * and creates no new id.
   */
  stall: 'timeout' | 'unreachable' | null;
  /** Nothing can be read yet, and it may take minutes. */
  isPreparing: boolean;
  isChecking: boolean;
}

const isFinal = (state: CloudProvisionState | null): boolean =>
  state?.step === 'ready' || state?.step === 'failed';

const engine = { provision: provisionCloudComputer, read: readTenant, now: () => Date.now() };

/** Starts a cloud computer and follows it. What is unsure is asked about again under the same
 * request, so that nobody gets two computers; a failed request is followed by a new one. */
export class CloudStart {
  readonly store = createStore<CloudStartState>({
    shown: null,
    error: null,
    stall: null,
    isPreparing: false,
    isChecking: false,
  });
  private requestId: string | null = null;
  private tenantId: string | null = null;
  /**
   * True while the provision request is pending. It blocks a second request and keeps the polling
   * beside it alive.
   */
  private isInFlight = false;
  /** Answers of an earlier attempt are dropped. */
  private attempt = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly cloud = engine) {}

  /** Begins, or goes on where it was left. */
  async start(): Promise<void> {
    const { shown, stall } = this.store.get();
    this.store.set({ error: null });
    if (stall) return this.check();
    if (this.isInFlight || (shown && shown.step !== 'failed')) return;
    // Past the guard above, a non-null state is a failed one, so it gets a fresh id. Reusing the
    // old id would repeat the failed request.
    this.requestId = shown || !this.requestId ? newUuid() : this.requestId;
    this.store.set({
      shown: {
        requestId: this.requestId,
        step: 'requested',
        tenantId: this.tenantId,
        computerId: null,
        liveScreenSessionId: null,
        error: null,
        idempotentReplay: false,
      },
    });
    return this.run(this.requestId);
  }

  async check(): Promise<void> {
    const { requestId, tenantId } = this;
    if (!requestId || this.isInFlight || this.store.get().isChecking) return;
    this.store.set({ isChecking: true, error: null });
    let isKnown = false;
    if (tenantId) {
      const attempt = ++this.attempt;
      // Cleared before the read, so that a final state leaves no stall behind. An unfinished state
      // sets it again below, which lets the next start() check once more.
      this.store.set({ stall: null });
      const read = await this.readOnce(attempt, tenantId, requestId);
      if (attempt !== this.attempt) return;
      isKnown = read !== null;
      if (read && !isFinal(read)) this.store.set({ stall: 'timeout' });
    }
    // A failed read and an unknown tenant both end up here, and the request is repeated under its
    // old id.
    if (!isKnown) await this.run(requestId);
    this.store.set({ isChecking: false });
  }

  end(): void {
    // Raising the counter makes pending answers stale. The cleared timer never resolves its wait,
    // so a loop paused there does not go on.
    this.attempt++;
    this.isInFlight = false;
    clearTimeout(this.timer);
    this.store.set({ isChecking: false });
  }

  private apply(answer: CloudProvisionState): void {
    // Only a well-formed id is kept for reads, because it becomes part of a URL path. An answer
    // without one leaves the earlier id in place.
    if (isTenantId(answer.tenantId)) this.tenantId = answer.tenantId;
    const { shown } = this.store.get();
    // The request id already shown wins over the one in the answer. The error is written only for
    // a failed step; other answers leave it as it is.
    this.store.set({
      shown: {
        ...answer,
        tenantId: answer.tenantId ?? shown?.tenantId ?? this.tenantId,
        requestId: shown?.requestId ?? answer.requestId,
      },
      ...(answer.step === 'failed' && { error: answer.error ?? '' }),
    });
  }

  private async readOnce(attempt: number, tenantId: string, requestId: string) {
    // A read error counts as "nothing known" and is not shown: polling tries again, and check()
    // falls back to the request.
    const read = await this.cloud.read(tenantId, requestId).catch(() => null);
    if (attempt !== this.attempt || !read) return null;
    this.apply(read);
    return read;
  }

  private wait(): Promise<void> {
    clearTimeout(this.timer);
    return new Promise((resolve) => {
      this.timer = setTimeout(resolve, POLL_MS);
    });
  }

  /** Reads until the end is known. False: the reads ran out. */
  private async follow(attempt: number, requestId: string, reads: number, isOn: () => boolean) {
    // Both awaits can outlast the attempt or the request, so both are followed by the same test. A
    // null read is not final and merely uses up one round.
    for (let count = 0; count < reads && this.tenantId; count++) {
      await this.wait();
      if (attempt !== this.attempt || !isOn()) return;
      const read = await this.readOnce(attempt, this.tenantId, requestId);
      if (attempt !== this.attempt || !isOn() || isFinal(read)) return;
    }
    // Also reached at once if no tenant id is known, since the loop then has nothing to read.
    this.store.set({ stall: 'timeout' });
  }

  private async run(requestId: string): Promise<void> {
    const attempt = ++this.attempt;
    const startedAt = this.cloud.now();
    this.isInFlight = true;
    this.store.set({ stall: null, error: null, isPreparing: !this.tenantId });
    if (this.tenantId) {
      // Not awaited, so the polling shows progress while the request below is still open. It ends
      // once isInFlight turns false.
      void this.follow(attempt, requestId, READS_WHILE_RUNNING, () => this.isInFlight);
    }
    // Ends the polling beside the request. It has to run before the later follow(), which uses the
    // same timer and would lose its wait.
    const settle = () => {
      this.isInFlight = false;
      clearTimeout(this.timer);
      this.store.set({ isPreparing: false });
    };
    try {
      const answer = await this.cloud.provision(requestId);
      if (attempt !== this.attempt) return;
      settle();
      this.apply(answer);
      if (!isFinal(answer)) await this.follow(attempt, requestId, READS_AFTERWARDS, () => true);
    } catch (failure) {
      if (attempt !== this.attempt) return;
      settle();
      if (failure instanceof EngineError && failure.code === 'unreachable') {
        // Timeouts and lost connections arrive with the same code, so elapsed time tells them
        // apart. With a limit of 180,000 ms, a failure after 179,000 ms is a timeout and one after
        // 5,000 ms is "unreachable".
        const hasRunOut = this.cloud.now() - startedAt >= PROVISION_TIMEOUT_MS - 1000;
        this.store.set({ stall: hasRunOut ? 'timeout' : 'unreachable' });
        return;
      }
      const { shown } = this.store.get();
      // Any other error is a definite failure. The failed step is what makes the next start()
      // create a new request id.
      this.store.set({
        shown: shown && { ...shown, step: 'failed' },
        error: failure instanceof Error ? failure.message : '',
      });
    }
  }
}
