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
  /** What the bot does until its words come. */
  phase: string;
  left: number;
  most: number;
  error: SharingErrorInfo | null;
}

export const freshDemo = (most: number): DemoState => ({
  messages: [],
  isSending: false,
  phase: '',
  left: most,
  most,
  error: null,
});

/** Shows a question, and the place of its answer. */
export function askDemo(state: DemoState, text: string): DemoState {
  const last = state.messages.at(-1);
  // A question that got no answer stands there already when it is sent again.
  const isAgain = last?.role === 'user' && last.text === text;
  const asked = isAgain ? state.messages : [...state.messages, { role: 'user' as const, text }];
  const messages = [...asked, { role: 'bot' as const, text: '' }];
  return { ...state, messages, isSending: true, phase: '', error: null };
}

const isAnswered = (message: DemoMessage | undefined): boolean =>
  message?.role === 'bot' && (message.text !== '' || message.card !== undefined);

/** Whether the last question got no word of an answer. */
export const isUnanswered = ({ messages }: DemoState): boolean =>
  messages.length > 0 && !isAnswered(messages.at(-1));

function changeLast(state: DemoState, change: (last: DemoMessage) => DemoMessage): DemoState {
  const last = state.messages.at(-1);
  return last ? { ...state, messages: [...state.messages.slice(0, -1), change(last)] } : state;
}

export function applyDemoEvent(state: DemoState, event: DemoEvent): DemoState {
  switch (event.type) {
    case 'status':
      return { ...state, phase: event.phase };
    case 'delta': {
      const { text } = event;
      return { ...changeLast(state, (last) => ({ ...last, text: last.text + text })), phase: '' };
    }
    case 'card':
      return changeLast(state, (last) => ({ ...last, card: event.card }));
    case 'done':
      return { ...state, left: event.left, most: event.most ?? state.most };
    case 'error': {
      const { messages } = state;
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

export const endDemoTurn = (state: DemoState): DemoState => ({
  ...state,
  isSending: false,
  phase: '',
});
