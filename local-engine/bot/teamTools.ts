/*
 * Gives a bot one tool that reads how the workspace stands and one that proposes a new bot. The
 * second creates nothing itself: it builds a card with the request and passes it on, either to be
 * carried out at once or to wait for the user's answer.
 */
import { textIn } from '../http/input';
import type { BotRequest } from '../workspace/newBot';
import { phrase } from './language';
import { describeHealth, describeWork } from './overview';
import { askFor, doAtOnce, whoAllows } from './permission';
import type { OwnTool } from './tools';

const text = { type: 'string' } as const;

/** With these a bot knows how the others stand, and can bring in a new one. */
export const teamTools: OwnTool[] = [
  {
    name: 'list_bots',
    description:
      'Tells how this workspace stands: what each bot does and waits for, which routines come next or have failed, which models are connected, and what is used of the limits.',
    fields: {},
    needed: [],
    detail: () => 'Tolva',
    work: ({ w, threadId }) => `${describeWork(w, threadId)}\n\n${describeHealth(w)}`,
  },
  {
    name: 'propose_team_setup',
    description:
      'Makes a new bot, once the user agrees. Ask first what it is for. The description tells it in full what it is to do and how.',
    fields: { name: text, description: text },
    needed: ['name', 'description'],
    detail: (input) => textIn(input, 'name'),
    ask: (turn, input, call) => {
      const teamSetupRequest: BotRequest = {
        name: textIn(input, 'name').slice(0, 80),
        description: textIn(input, 'description').slice(0, 4000),
      };
      // The card shows the shortened values that the request carries, so the user agrees to
      // exactly those: of 5000 characters of description, 4000 are shown and sent.
      const { name, description: subtitle } = teamSetupRequest;
      if (!name) throw new Error('A bot needs a name.');
      const card = {
        title: phrase(turn.w, 'Create the bot “{name}”?', { name }),
        subtitle,
        tool: 'propose_team_setup',
        allowKey: 'bot:create',
        teamSetupRequest,
      };
      // The key is the same for every name, so a permission found under it covers new bots in
      // general, not just this one.
      const allowedBy = whoAllows(turn, card.allowKey);
      const answer = allowedBy ? doAtOnce(turn, '', card, allowedBy) : askFor(turn, '', card);
      return { ...answer, call };
    },
  },
];
