/*
 * Lets a bot pass a fixed picnic task to a colleague and tell the user what came of it. The asking
 * script picks a free bot and hands delegate a function that begins the second script as that bot.
 * The second script looks through earlier messages, then answers with a fixed list of places.
 */
import { phrase } from '../../base/words/language';
import { type Bot, listBots } from '../../homes/bots/bots';
import type { Script, Turn } from '../turn/turn';
import { delegate } from './delegate';
import { findEarlier } from './searchChats';

const TASK = 'Find three good places for a picnic';

const places = `The old orchard is the best of them.

1. **The old orchard**: shade, a table, and nobody minds a guitar.
2. **The meadow by the mill**: the finest view, but bring a blanket.
3. **The lake steps**: lovely in the evening, crowded at noon.`;

const findPlaces: Script = async (turn) => {
  // The sentence that work returns comes back from the step and fills {known} in the answer. With
  // no matches it says "0 messages speak of it".
  const known = await turn.steps.run({
    name: 'session_search',
    detail: 'picnic',
    takes: 1800,
    work: () => `${findEarlier(turn, 'picnic', 'messages').length} messages speak of it`,
  });
  const { w } = turn;
  const search = phrase(w, 'I looked through our conversations first: {known}.', { known });
  return { text: `${phrase(w, places)}\n\n${search}` };
};

const colleagueOf = ({ w, botId }: Turn): Bot | undefined =>
  listBots(w).find(({ id, threadId, settings }) => {
    // A bot is passed over if it is the asking one, is hidden, or has a turn in its own thread.
    // The first one left is taken.
    return id !== botId && !settings.hidden && !w.turns.of(threadId);
  });

/** Hands a task to another bot, waits for its answer and brings it back. */
export const askTeammate: Script = async (turn) => {
  const { w } = turn;
  const helper = colleagueOf(turn);
  if (!helper) {
    return { text: 'There is no colleague free to help. Create a second bot and ask me again.' };
  }
  const { name } = helper.settings;
  await turn.steps.run({ name: 'coordinate_bots', detail: name, work: () => `${name} takes it.` });

  const { state } = await delegate(turn, {
    helper,
    title: phrase(w, TASK),
    request: `${TASK}, please. Shade would be good, and a view would be better.`,
    // The turn runs under the id of the helper, in the thread that delegate passes in.
    begin: (threadId) => w.turns.begin(w, helper.id, threadId, findPlaces),
  });
  // Any state but "done" counts as not finished. The advice is written out here and not read from
  // the answer, so it must change together with the first entry of the places.
  const outcome =
    state === 'done'
      ? 'I asked {name}, and the advice is clear: take **the old orchard**.'
      : '{name} could not finish. Ask me again, and I try once more.';
  return { text: phrase(w, outcome, { name }) };
};
