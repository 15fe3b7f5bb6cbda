export interface ImportedMessage {
  id: string;
  isQuestion: boolean;
  /**
   * The id of the answered message. It is null at the start of the chat, and undefined if the
   * source does not contain it.
   */
  answersTo?: string | null | undefined;
}

/** A question with all answers to it. */
interface Turn {
  end: string | null;
}

/**
 * Returns the parent of each message. Only questions can have versions in Tolva, so all answers
 * to a question form a chain, and the next question follows the last of them. There is a pause after
 * each message.
 */
export function* assignParents(
  messages: ImportedMessage[],
): Generator<undefined, Map<string, string | null>> {
  const beginning: Turn = { end: null };
  const turns = new Map<string, Turn>();
  const parents = new Map<string, string | null>();
  const questions: [id: string, after: Turn][] = [];
  let before = beginning;
  for (const { id, isQuestion, answersTo } of messages) {
    yield;
    if (turns.has(id)) continue;
    const after = answersTo === null ? beginning : (turns.get(answersTo ?? '') ?? before);
    if (isQuestion) {
      questions.push([id, after]);
      before = { end: id };
    } else {
      parents.set(id, after.end);
      after.end = id;
      before = after;
    }
    turns.set(id, before);
  }
  for (const [id, after] of questions) {
    parents.set(id, after.end);
    yield;
  }
  return parents;
}
