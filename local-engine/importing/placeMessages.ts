export interface Placed {
  id: string;
  isQuestion: boolean;
  /** To what it answers: null for the beginning of the chat; undefined where the source does not say
   * or has lost it. */
  answersTo?: string | null | undefined;
}

/** A question, together with everything that the assistant has said to it. */
interface Turn {
  end: string | null;
}

/** The message below which each one hangs. Only questions have versions here, so all answers to one
 * stand one below the other, and below them whatever was asked next. */
export function placeMessages(messages: Placed[]): Map<string, string | null> {
  const beginning: Turn = { end: null };
  const turns = new Map<string, Turn>();
  const parents = new Map<string, string | null>();
  const questions: [id: string, after: Turn][] = [];
  let before = beginning;
  for (const { id, isQuestion, answersTo } of messages) {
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
  for (const [id, after] of questions) parents.set(id, after.end);
  return parents;
}
