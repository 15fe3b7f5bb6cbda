import { hearAll, tell } from '../../../engine/pageEvents';

/** The find bar loads after the conversation, and tells so; what was asked of it before is kept. */
export function keepEarlyFind(): () => void {
  let isWanted = false;
  const stop = hearAll({
    'tolva:find-in-chat-590': () => {
      isWanted = true;
    },
    'tolva:find-open-seq62': () => {
      stop();
      if (isWanted) tell('tolva:find-in-chat-590');
    },
  });
  return stop;
}
