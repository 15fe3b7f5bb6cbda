import { isC9IntentId } from '../../engine/approvalLinks';
import { createStore, type Store } from '../../engine/store';
import { c9Deadline, type IntentStatus, isOneClickC9, type MutationIntent } from './intent';
import type { MutationError } from './mutationError';
import { decideMutationIntent, fetchMutationIntent } from './mutationRequests';

export const C9_POLL_INTERVAL_MS = 2500;
export const C9_POLL_LIMIT = 48;
const TICK_MS = 1000;

export type Decision = 'approve' | 'deny';

export interface ConfirmationState {
  intent: MutationIntent | null;
  loadError: MutationError | null;
  /** The error of the last attempt to approve or deny the action. */
  actionError: MutationError | null;
  busy: Decision | null;
  /** Whether the bot continues the approved action only after the user has written in the chat. */
  awaitingChat: boolean;
  deadline: number;
  nowTick: number;
}

export interface Confirmation extends Pick<Store<ConfirmationState>, 'get' | 'subscribe'> {
  /** Loads the action and polls its status. Returns a function that stops this. */
  open(): () => void;
  reload(): Promise<void>;
  decide(decision: Decision): Promise<void>;
}

const isRunning = (status?: IntentStatus) => status === 'approved' || status === 'in_flight';

/** Creates the state of one confirmation, from loading the action to its final status. */
export function createConfirmation(firstId: string, now: () => number = Date.now): Confirmation {
  const store = createStore<ConfirmationState>({
    intent: null,
    loadError: null,
    actionError: null,
    busy: null,
    awaitingChat: false,
    deadline: 0,
    nowTick: now(),
  });
  /** An action that asks again has another id. */
  let intentId = firstId;
  let isOpen = false;
  let polls = 0;
  let [lastRequest, lastResponse] = [0, 0];
  let timer: ReturnType<typeof setInterval> | undefined;
  let timerPurpose: 'decision' | 'end' | null = null;

  async function load(): Promise<void> {
    lastRequest += 1;
    const request = lastRequest;
    const result = await fetchMutationIntent(intentId);
    // Ignores a response that arrives after a newer one.
    if (!isOpen || request < lastResponse) return;
    lastResponse = request;
    if (!result.ok) return store.set({ loadError: result.error });
    const [intent, nowTick] = [result.value, now()];
    store.set({ loadError: null, intent, deadline: c9Deadline(intent, nowTick), nowTick });
  }

  function poll(): void {
    polls += 1;
    if (polls > C9_POLL_LIMIT) clearInterval(timer);
    else void load();
  }

  /** Runs the countdown until the user decides, then polls until the action has finished. */
  function updateTimer(): void {
    const status = store.get().intent?.status;
    const next = status === 'pending_approval' ? 'decision' : isRunning(status) ? 'end' : null;
    if (next === timerPurpose) return;
    timerPurpose = next;
    clearInterval(timer);
    if (next === 'decision') timer = setInterval(() => store.set({ nowTick: now() }), TICK_MS);
    if (next === 'end') timer = setInterval(poll, C9_POLL_INTERVAL_MS);
  }

  const finishDecision = (status: IntentStatus, awaitingChat = false) =>
    store.set(({ intent }) => ({
      busy: null,
      awaitingChat,
      intent: intent && { ...intent, status },
    }));

  function canApprove(intent: MutationIntent): boolean {
    const isInTime = now() < store.get().deadline;
    return intent.status === 'pending_approval' && isInTime && isOneClickC9(intent);
  }

  return {
    get: store.get,
    subscribe: store.subscribe,

    open() {
      isOpen = true;
      const stopFollowing = store.subscribe(updateTimer);
      void load();
      return () => {
        isOpen = false;
        timerPurpose = null;
        stopFollowing();
        clearInterval(timer);
      };
    },

    reload() {
      store.set({ loadError: null });
      return load();
    },

    async decide(decision) {
      const { intent, busy } = store.get();
      if (!intent || busy || (decision === 'approve' && !canApprove(intent))) return;
      store.set({ busy: decision, actionError: null });
      const result = await decideMutationIntent(intentId, decision);
      if (!isOpen) return;
      if (result.ok && isC9IntentId(result.value.intentId)) {
        intentId = result.value.intentId;
        await load();
        store.set({ busy: null });
      } else if (result.ok) {
        polls = 0;
        const isWaiting = decision === 'approve' && result.value.wokeBot === false;
        finishDecision(decision === 'approve' ? 'approved' : 'denied', isWaiting);
      } else if (result.error.kind === 'expired') finishDecision('expired');
      else {
        store.set({ busy: null, actionError: result.error });
        if (result.error.kind === 'conflict') await load();
      }
    },
  };
}
