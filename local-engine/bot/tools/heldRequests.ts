import { newId } from '../../base/ids';
import { cardWords } from '../../base/words/wording';
import { hideVaultValues } from '../../homes/safe/secrets';
import type { KnownRequest } from '../../reach/browser/ownRequests';
import { contentOf } from '../../reach/browser/sentContent';
import { browserRight } from '../../sharing/loan';
import type { CardRecord } from '../../wire';
import { askFor, whoAllows } from '../asking/permission';
import type { Answer, Turn } from '../turn/turn';
import { inBrowser } from './browserAction';
import { tellDeed } from './browserDeeds';
import { workInBrowser } from './browserSteps';
import { allowKeyOf } from './browserWishes';
import { argumentsInWords } from './inWords';
import type { OwnTool } from './tools';

const name = 'agent_browser_send';

const GIVEN_UP =
  'The page has not waited for the user, who agrees. Read the page anew and do what you did before: the same is then sent at once.';

function tellRequest({ w }: Turn, request: KnownRequest): string {
  const { host, pathname, search } = new URL(request.url);
  const sent = contentOf(request.body || search.slice(1));
  const content = hideVaultValues(w, argumentsInWords(sent));
  return [`${host}${pathname}`, content].filter(Boolean).join('\n');
}

/** Asks the user about what a page wants to send away since the bot has pressed something in it. */
export function askForHeld(turn: Turn): Answer | null {
  const { w, botId, threadId } = turn;
  if (browserRight(w, botId) !== 'act') {
    void w.browsers.find(botId)?.holding?.drop(threadId);
    return null;
  }
  const held = w.browsers.find(botId)?.holding?.takeUp(threadId) ?? [];
  const [first] = held;
  if (!first) return null;
  const card = {
    ...cardWords(
      w,
      { text: 'Send this to {site}?', values: { site: new URL(first.url).host } },
      held.map((request) => tellRequest(turn, request)).join('\n\n'),
    ),
    tool: name,
    allowKey: allowKeyOf({ url: first.from || first.url }),
    heldRequests: held.map(({ key }) => key),
  };
  const call = { id: newId(), name, input: {} };
  return { ...askFor(turn, '', { ...card, ownCall: true }), call };
}

const keysIn = (card: CardRecord | undefined): string[] =>
  Array.isArray(card?.heldRequests) ? card.heldRequests.map(String) : [];

export const sendHeldTool: OwnTool = {
  ...inBrowser,
  // It is called for the model, which only has to recognise its own conversation.
  after: name,
  name,
  description: 'Sends what a page holds back. The user is asked by itself: do not call this.',
  fields: {},
  needed: [],
  detail: () => '',
  ask: askForHeld,
  work: (turn, _, agreed) =>
    workInBrowser(turn, {
      keepsHeld: true,
      deed: ({ url }) => tellDeed(turn, name, url),
      async work({ holding }) {
        const keys = keysIn(agreed);
        if (keys.length === 0) throw new Error('Nothing waits to be sent.');
        const isAllowed = whoAllows(turn, agreed?.allowKey ?? '') !== null;
        const isSent = await holding.letGo(turn.threadId, keys, isAllowed);
        if (!isSent) throw new Error(GIVEN_UP);
      },
    }),
};
