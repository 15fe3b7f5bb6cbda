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
const MAX_READS_WHILE_RUNNING = 300;
const MAX_READS_AFTER_RESPONSE = 3;

export interface CloudProvisionerState {
  shown: CloudProvisionState | null;
  /** Null if there is no error. An empty text makes the card show its default error text. */
  error: string | null;
  stall: 'timeout' | 'unreachable' | null;
  /**
   * Whether the account's own server in the cloud (its "tenant") is still being created. This can
   * take minutes.
   */
  isPreparing: boolean;
  isChecking: boolean;
}

const isFinal = (state: CloudProvisionState | null): boolean =>
  state?.step === 'ready' || state?.step === 'failed';

const engine = { provision: provisionCloudComputer, read: readTenant, now: () => Date.now() };

/**
 * Provisions a cloud computer and polls its status. After an unclear result the same request id
 * is used again, so that the user never gets two computers. Only a failed request gets a new id.
 */
export class CloudProvisioner {
  readonly store = createStore<CloudProvisionerState>({
    shown: null,
    error: null,
    stall: null,
    isPreparing: false,
    isChecking: false,
  });
  private requestId: string | null = null;
  private tenantId: string | null = null;
  private isInFlight = false;
  /** Identifies the current attempt. Responses to earlier attempts are ignored. */
  private attempt = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly cloud = engine) {}

  /** Starts a new request, or checks the last one again if it has stalled. */
  async start(): Promise<void> {
    const { shown, stall } = this.store.get();
    this.store.set({ error: null });
    if (stall) return this.check();
    if (this.isInFlight || (shown && shown.step !== 'failed')) return;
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
      this.store.set({ stall: null });
      const read = await this.readOnce(attempt, tenantId, requestId);
      if (attempt !== this.attempt) return;
      isKnown = read !== null;
      if (read && !isFinal(read)) this.store.set({ stall: 'timeout' });
    }
    if (!isKnown) await this.run(requestId);
    this.store.set({ isChecking: false });
  }

  stop(): void {
    this.attempt++;
    this.isInFlight = false;
    clearTimeout(this.timer);
    this.store.set({ isChecking: false });
  }

  private apply(response: CloudProvisionState): void {
    if (isTenantId(response.tenantId)) this.tenantId = response.tenantId;
    const { shown } = this.store.get();
    this.store.set({
      shown: {
        ...response,
        tenantId: response.tenantId ?? shown?.tenantId ?? this.tenantId,
        requestId: shown?.requestId ?? response.requestId,
      },
      ...(response.step === 'failed' && { error: response.error ?? '' }),
    });
  }

  private async readOnce(attempt: number, tenantId: string, requestId: string) {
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

  /**
   * Polls until the computer is ready or has failed. Reports a timeout after the maximum number
   * of reads.
   */
  private async pollUntilDone(
    attempt: number,
    requestId: string,
    reads: number,
    isActive: () => boolean,
  ) {
    for (let count = 0; count < reads && this.tenantId; count++) {
      await this.wait();
      if (attempt !== this.attempt || !isActive()) return;
      const read = await this.readOnce(attempt, this.tenantId, requestId);
      if (attempt !== this.attempt || !isActive() || isFinal(read)) return;
    }
    this.store.set({ stall: 'timeout' });
  }

  private async run(requestId: string): Promise<void> {
    const attempt = ++this.attempt;
    const startedAt = this.cloud.now();
    this.isInFlight = true;
    this.store.set({ stall: null, error: null, isPreparing: !this.tenantId });
    if (this.tenantId) {
      void this.pollUntilDone(attempt, requestId, MAX_READS_WHILE_RUNNING, () => this.isInFlight);
    }
    const finishRequest = () => {
      this.isInFlight = false;
      clearTimeout(this.timer);
      this.store.set({ isPreparing: false });
    };
    try {
      const response = await this.cloud.provision(requestId);
      if (attempt !== this.attempt) return;
      finishRequest();
      this.apply(response);
      if (!isFinal(response))
        await this.pollUntilDone(attempt, requestId, MAX_READS_AFTER_RESPONSE, () => true);
    } catch (failure) {
      if (attempt !== this.attempt) return;
      finishRequest();
      if (failure instanceof EngineError && failure.code === 'unreachable') {
        const hasTimedOut = this.cloud.now() - startedAt >= PROVISION_TIMEOUT_MS - 1000;
        this.store.set({ stall: hasTimedOut ? 'timeout' : 'unreachable' });
        return;
      }
      const { shown } = this.store.get();
      this.store.set({
        shown: shown && { ...shown, step: 'failed' },
        error: failure instanceof Error ? failure.message : '',
      });
    }
  }
}
