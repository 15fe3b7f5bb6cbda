import type { Message } from '../../engine/records/types';
import type {
  EngineState,
  EngineValues,
  ReasoningEntry,
  StoppedPartial,
} from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { type MessageFacts, messageFacts } from './facts';

type TurnId = Message['turnId'];

const storedReasoning = (engine: EngineState, { selection }: EngineValues, turnId: TurnId) =>
  engine.reasoningForSeq65(selection?.threadId ?? '', turnId);

const isAnswerOf = (turnId: TurnId) => (message: Message) =>
  message.turnId === turnId && message.role === 'bot' && message.kind === 'text';

/** What the bot thought before an answer that grows or was stopped; the first of a turn shows it. */
function unfinishedReasoning(
  engine: EngineState,
  state: EngineValues,
  draftKey: string | undefined,
  partial: StoppedPartial | undefined,
): ReasoningEntry | null {
  const turnId =
    partial?.turnId ?? state.selectedStream.find(({ key }) => key === draftKey)?.turnId;
  const first = state.selectedStream.find((draft) => draft.turnId === turnId);
  if (!turnId || (first && first.key !== draftKey)) return null;
  return state.selectedMessages.some(isAnswerOf(turnId))
    ? null
    : storedReasoning(engine, state, turnId);
}

const noFacts: MessageFacts = { isNewest: false };

/** The same for a message, for the answer that will become one, and for one that was stopped. */
export function useRowFacts(
  message?: Message,
  draftKey?: string,
  partial?: StoppedPartial,
): MessageFacts {
  const { engine } = useChat();
  const facts = useStore(engine, (state) =>
    message
      ? messageFacts(state, message, storedReasoning(engine, state, message.turnId))
      : noFacts,
  );
  const reasoning = useStore(engine, (state) =>
    message ? null : unfinishedReasoning(engine, state, draftKey, partial),
  );
  return reasoning ? { ...facts, reasoning } : facts;
}
