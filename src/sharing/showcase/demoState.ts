/*
 * Holds the state of a demo chat and computes each next state without changing the old one. A turn
 * starts with addQuestion, which puts an empty bot message at the end; applyDemoEvent then fills
 * that message from the stream, and finishDemoTurn ends the turn. The order matters, because the
 * events change whatever message is last.
 */
import { type SharingErrorInfo, sharingErrorInfo } from '../sharingErrors';
import type { DemoCard, DemoEvent } from './demoStream';

export interface DemoMessage {
  role: 'user' | 'bot';
  text: string;
  card?: DemoCard;
}

export interface DemoState {
  messages: DemoMessage[];
  isSending: boolean;
  /** What the bot is doing until its answer starts. */
  phase: string;
  left: number;
  maxMessages: number;
  error: SharingErrorInfo | null;
}

export const createDemoState = (maxMessages: number): DemoState => ({
  messages: [],
  isSending: false,
  phase: '',
  left: maxMessages,
  maxMessages,
  error: null,
});

/** Adds a question and an empty answer. */
export function addQuestion(state: DemoState, text: string): DemoState {
  const last = state.messages.at(-1);
  // If the last question got no answer, it is still in the list when the user sends it again.
  const isRetry = last?.role === 'user' && last.text === text;
  // An error removes an empty answer, so the question is last again and a retry must not add it
  // twice.
  const asked = isRetry ? state.messages : [...state.messages, { role: 'user' as const, text }];
  const messages = [...asked, { role: 'bot' as const, text: '' }];
  return { ...state, messages, isSending: true, phase: '', error: null };
}

/**
 * A card counts as an answer even without text.
 */
const isAnswered = (message: DemoMessage | undefined): boolean =>
  message?.role === 'bot' && (message.text !== '' || message.card !== undefined);

/** Whether the last question has no answer, not even a partial one. */
export const isUnanswered = ({ messages }: DemoState): boolean =>
  messages.length > 0 && !isAnswered(messages.at(-1));

function changeLast(state: DemoState, change: (last: DemoMessage) => DemoMessage): DemoState {
  const last = state.messages.at(-1);
  // An empty list has nothing to change, so the same state object is returned.
  return last ? { ...state, messages: [...state.messages.slice(0, -1), change(last)] } : state;
}

export function applyDemoEvent(state: DemoState, event: DemoEvent): DemoState {
  switch (event.type) {
    case 'status':
      return { ...state, phase: event.phase };
    case 'delta': {
      const { text } = event;
      // The first piece of text ends the phase, since the answer itself is now visible.
      return { ...changeLast(state, (last) => ({ ...last, text: last.text + text })), phase: '' };
    }
    case 'card':
      return changeLast(state, (last) => ({ ...last, card: event.card }));
    case 'done':
      // A null maximum means that the event named none, so the known one stays.
      return { ...state, left: event.left, maxMessages: event.maxMessages ?? state.maxMessages };
    case 'error': {
      const { messages } = state;
      // Only an empty bot message is dropped. A partial answer stays visible next to the error.
      const isEmpty = messages.at(-1)?.role === 'bot' && !isAnswered(messages.at(-1));
      return {
        ...state,
        messages: isEmpty ? messages.slice(0, -1) : messages,
        left: event.code === 'ERR_DEMO_TURNS_EXCEEDED' ? 0 : state.left,
        error: sharingErrorInfo(event.code),
      };
    }
  }
}

/**
 * Neither "done" nor "error" resets isSending, so this call is needed after both, or the chat
 * would stay in the sending state.
 */
export const finishDemoTurn = (state: DemoState): DemoState => ({
  ...state,
  isSending: false,
  phase: '',
});
