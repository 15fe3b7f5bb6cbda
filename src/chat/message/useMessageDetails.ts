/*
 * Gives a row its details through two store subscriptions: one for a stored message, one for the
 * reasoning of an answer that is not stored yet. For a given row only one of them does real work,
 * and the hook joins their results.
 */
import type { Message } from '../../engine/records/types';
import type {
  EngineState,
  EngineValues,
  ReasoningEntry,
  StoppedPartial,
} from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { getMessageDetails, type MessageDetails } from './messageDetails';

type TurnId = Message['turnId'];

const getStoredReasoning = (engine: EngineState, { selection }: EngineValues, turnId: TurnId) =>
  engine.reasoningForSeq65(selection?.threadId ?? '', turnId);

const isAnswerInTurn = (turnId: TurnId) => (message: Message) =>
  message.turnId === turnId && message.role === 'bot' && message.kind === 'text';

/** Returns the reasoning before an unfinished answer. Only the first answer of a turn shows it. */
function getDraftReasoning(
  engine: EngineState,
  state: EngineValues,
  draftKey: string | undefined,
  partial: StoppedPartial | undefined,
): ReasoningEntry | null {
  // A stopped answer brings its own turn id; a growing one is looked up in the stream by its key.
  const turnId =
    partial?.turnId ?? state.selectedStream.find(({ key }) => key === draftKey)?.turnId;
  const first = state.selectedStream.find((draft) => draft.turnId === turnId);
  // If drafts `i1` and `i2` share a turn, `i1` passes and `i2` gets null. A stopped answer passes
  // if no draft of its turn is in the stream.
  if (!turnId || (first && first.key !== draftKey)) return null;
  // Once the turn has a stored answer, that message shows the reasoning, so it is not repeated
  // here.
  return state.selectedMessages.some(isAnswerInTurn(turnId))
    ? null
    : getStoredReasoning(engine, state, turnId);
}

/**
 * One shared object, so the selector returns the same reference each time.
 */
const noDetails: MessageDetails = { isNewest: false };

/**
 * Returns the details of a message row. Also works for answers that are being written and for
 * stopped answers.
 */
export function useMessageDetails(
  message?: Message,
  draftKey?: string,
  partial?: StoppedPartial,
): MessageDetails {
  const { engine } = useChat();
  const details = useStore(engine, (state) =>
    message
      ? getMessageDetails(state, message, getStoredReasoning(engine, state, message.turnId))
      : noDetails,
  );
  const reasoning = useStore(engine, (state) =>
    message ? null : getDraftReasoning(engine, state, draftKey, partial),
  );
  // Merged outside the selectors, which would otherwise return a new object on every call.
  return reasoning ? { ...details, reasoning } : details;
}
