import type { Message } from '../../engine/records/types';
import type { EngineState, EngineValues, ReasoningEntry } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../screen/ChatParts';
import { type MessageFacts, messageFacts } from './facts';

type TurnId = Message['turnId'];

const storedReasoning = (engine: EngineState, { selection }: EngineValues, turnId: TurnId) =>
  engine.reasoningForSeq65(selection?.threadId ?? '', turnId);

const isAnswerOf = (turnId: TurnId) => (message: Message) =>
  message.turnId === turnId && message.role === 'bot' && message.kind === 'text';

/** What the bot thought before an answer that still grows; only the first of its turn shows it. */
function draftReasoning(
  engine: EngineState,
  state: EngineValues,
  draftKey: string | undefined,
): ReasoningEntry | null {
  const turnId = state.selectedStream.find(({ key }) => key === draftKey)?.turnId;
  const first = state.selectedStream.find((draft) => draft.turnId === turnId);
  if (!turnId || first?.key !== draftKey) return null;
  return state.selectedMessages.some(isAnswerOf(turnId))
    ? null
    : storedReasoning(engine, state, turnId);
}

const noFacts: MessageFacts = { isNewest: false };

/** The same for a message and for the answer that will become one. */
export function useRowFacts(message?: Message, draftKey?: string): MessageFacts {
  const { engine } = useChat();
  const facts = useStore(engine, (state) =>
    message
      ? messageFacts(state, message, storedReasoning(engine, state, message.turnId))
      : noFacts,
  );
  const reasoning = useStore(engine, (state) =>
    message ? null : draftReasoning(engine, state, draftKey),
  );
  return reasoning ? { ...facts, reasoning } : facts;
}
