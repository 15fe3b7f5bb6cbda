import { createStore, type Store } from '../../engine/store';
import { c9Deadline, type IntentStatus, isOneClickC9, type MutationIntent } from './intent';
import { decideMutationIntent, fetchMutationIntent } from './mutationCalls';
import type { MutationError } from './mutationError';

export const C9_POLL_INTERVAL_MS = 2500;
export const C9_POLL_LIMIT = 48;
const TICK_MS = 1000;

export type Decision = 'approve' | 'deny';

export interface ConfirmationState {
  intent: MutationIntent | null;
  loadError: MutationError | null;
  /** Why the last decision did not get through. */
  actionError: MutationError | null;
  busy: Decision | null;
  /** The action goes on only when the user writes in the chat. */
  awaitingChat: boolean;
  deadline: number;
  nowTick: number;
}

export interface Confirmation extends Pick<Store<ConfirmationState>, 'get' | 'subscribe'> {
  /** Loads the action and follows it until the returned function is called. */
  open(): () => void;
  reload(): Promise<void>;
  decide(decision: Decision): Promise<void>;
}

const isRunning = (status?: IntentStatus) => status === 'approved' || status === 'in_flight';

/** One action of a bot, from the question to its end. */
export function createConfirmation(intentId: string, now: () => number = Date.now): Confirmation {
  const store = createStore<ConfirmationState>({
    intent: null,
    loadError: null,
    actionError: null,
    busy: null,
    awaitingChat: false,
    deadline: 0,
    nowTick: now(),
  });
  let isOpen = false;
  let polls = 0;
  let [asked, answered] = [0, 0];
  let timer: ReturnType<typeof setInterval> | undefined;
  let timedFor: 'decision' | 'end' | null = null;

  async function load(): Promise<void> {
    asked += 1;
    const question = asked;
    const answer = await fetchMutationIntent(intentId);
    // An answer that was overtaken tells of an earlier state.
    if (!isOpen || question < answered) return;
    answered = question;
    if (!answer.ok) return store.set({ loadError: answer.error });
    const [intent, nowTick] = [answer.value, now()];
    store.set({ loadError: null, intent, deadline: c9Deadline(intent, nowTick), nowTick });
  }

  function poll(): void {
    polls += 1;
    if (polls > C9_POLL_LIMIT) clearInterval(timer);
    else void load();
  }

  /** Counts down while the user decides, then looks how the action goes. */
  function follow(): void {
    const status = store.get().intent?.status;
    const next = status === 'pending_approval' ? 'decision' : isRunning(status) ? 'end' : null;
    if (next === timedFor) return;
    timedFor = next;
    clearInterval(timer);
    if (next === 'decision') timer = setInterval(() => store.set({ nowTick: now() }), TICK_MS);
    if (next === 'end') timer = setInterval(poll, C9_POLL_INTERVAL_MS);
  }

  const endDecision = (status: IntentStatus, awaitingChat = false) =>
    store.set(({ intent }) => ({
      busy: null,
      awaitingChat,
      intent: intent && { ...intent, status },
    }));

  function mayApprove(intent: MutationIntent): boolean {
    const isInTime = now() < store.get().deadline;
    return intent.status === 'pending_approval' && isInTime && isOneClickC9(intent);
  }

  return {
    get: store.get,
    subscribe: store.subscribe,

    open() {
      isOpen = true;
      const stopFollowing = store.subscribe(follow);
      void load();
      return () => {
        isOpen = false;
        timedFor = null;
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
      if (!intent || busy || (decision === 'approve' && !mayApprove(intent))) return;
      store.set({ busy: decision, actionError: null });
      const answer = await decideMutationIntent(intentId, decision);
      if (!isOpen) return;
      if (answer.ok) {
        polls = 0;
        const isWaiting = decision === 'approve' && answer.value.wokeBot === false;
        endDecision(decision === 'approve' ? 'approved' : 'denied', isWaiting);
      } else if (answer.error.kind === 'expired') endDecision('expired');
      else {
        store.set({ busy: null, actionError: answer.error });
        if (answer.error.kind === 'conflict') await load();
      }
    },
  };
}
