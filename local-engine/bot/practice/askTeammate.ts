/*
 * Plays a turn in which one bot hands a practice task to another and reports how it went.
 * `askTeammate` picks a helper, shows a step and waits for `delegate`, whose `start` callback runs
 * `findPlaces` as the helper's own turn in the thread it is given. Both bots say fixed texts,
 * apart from the count of earlier messages.
 */
import { translate } from '../../base/texts/language';
import { type Bot, listBots } from '../../workspaces/bots/bots';
import { delegate } from '../tools/delegate';
import { searchEarlierChats } from '../tools/searchChats';
import { formatAnswer } from '../turn/formatAnswer';
import type { Turn, TurnHandler } from '../turn/turn';

const TASK = 'Find three good places for a picnic';
const REQUEST = `${TASK}, please. Some shade would be nice, and a view even better.`;

const picnicPlaces = `The old orchard is the best of them.

1. **The old orchard**: shade, a table, and nobody minds a guitar.
2. **The meadow by the mill**: the best view, but bring a blanket.
3. **The lake steps**: lovely in the evening, crowded at noon.`;

const findPlaces: TurnHandler = async (turn) => {
  const { w } = turn;
  const found = await turn.steps.run({
    name: 'session_search',
    detail: translate(w, 'picnic'),
    delayMs: 1800,
    // The result of `work` becomes the result of the step: the inner `found` is the list of
    // messages, the outer one the finished sentence about their number.
    work: async () => {
      const found = await searchEarlierChats(turn, translate(w, 'picnic'), 'messages');
      return translate(w, 'Found {count} messages.', { count: found.length });
    },
  });
  const search = translate(w, 'I looked through our conversations first. {found}', { found });
  return { text: `${translate(w, picnicPlaces)}\n\n${search}` };
};

/**
 * Takes the first bot in the list that is not the asking bot, is not hidden and has no turn in its
 * own thread. Undefined if there is none.
 */
const findFreeTeammate = ({ w, botId }: Turn): Bot | undefined =>
  listBots(w).find(({ id, threadId, settings }) => {
    return id !== botId && !settings.hidden && !w.turns.get(threadId);
  });

/** Shows how one bot gives a task to another. */
export const askTeammate: TurnHandler = async (turn) => {
  const { w } = turn;
  const helper = findFreeTeammate(turn);
  if (!helper) {
    return { text: 'No teammate is free to help. Create a second bot and ask me again.' };
  }
  const { name } = helper.settings;
  await turn.steps.run({
    name: 'coordinate_bots',
    detail: name,
    work: () => translate(w, '{name} takes it.', { name }),
  });

  const { state, storeAnswer } = await delegate(turn, {
    helper,
    title: translate(w, TASK),
    request: translate(w, REQUEST),
    start: (threadId) => w.turns.start(w, helper.id, threadId, findPlaces),
  });
  storeAnswer();
  // Every state except "done" counts as not finished. The advice is fixed and names the first
  // entry of `picnicPlaces`, so the two have to change together.
  const outcome =
    state === 'done'
      ? 'I asked {name}, and the advice is clear: take **the old orchard**.'
      : "{name} could not finish. Ask me again and I'll give it another try.";
  return { text: formatAnswer(turn, outcome, { name }) };
};
