import { textIn } from '../../base/http/input';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { listMailAccounts } from '../../homes/safe/mailAccounts';
import { allow } from '../../homes/threads/decisions';
import { findThread } from '../../homes/threads/threads';
import { listServers } from '../../reach/connectors/servers';
import { readSignIn } from '../../reach/github/signIn';
import { isAtGuest } from '../../sharing/loan';
import { sayScope } from '../asking/allowedActions';
import { askForCard } from '../asking/permission';
import { isOpened, openKeys } from './guestHome';
import type { OwnTool } from './tools';

export const hasMailbox = (w: Workspace) =>
  listMailAccounts(w).some(({ servers }) => servers !== null);
export const hasGithub = (w: Workspace) => readSignIn(w).state === 'signed-in';

/** Under which key the yes for something of the home would be kept, if that is there. */
function findKey(w: Workspace, wanted: string): string | undefined {
  const words = wanted.toLowerCase();
  if (/^(e-?mails?|mail|letters|inbox)$/.test(words))
    return hasMailbox(w) ? openKeys.mail : undefined;
  if (words === 'github' && hasGithub(w)) return openKeys.github;
  const server = listServers(w).find(
    ({ name, enabled }) => enabled && name.toLowerCase() === words,
  );
  return server && openKeys.service(server.name);
}

/** By this a lent bot asks its guest for what is closed to it. What runs by itself never does: nobody
 * would be there to answer. */
export const accessTool: OwnTool = {
  name: 'request_access',
  isReady: (w, turn) => isAtGuest(turn) && !findThread(w, turn.threadId).settings.automation,
  description:
    'The letters, the GitHub account and the connected services of the user are closed to you. When what they wish for needs one, ask for it here: "mail", "github", or the service by the name that the user gives it.',
  fields: { what: { type: 'string' } },
  needed: ['what'],
  detail: (input) => textIn(input, 'what'),
  ask(turn, input, call) {
    const { w, botId } = turn;
    const opens = findKey(w, textIn(input, 'what'));
    if (!opens) throw new Error('The user has connected nothing of this name.');
    if (isOpened(turn, opens)) return null;
    const { name } = findBot(w, botId).settings;
    const card = {
      title: phrase(w, 'Let {name} {scope}?', { name, scope: sayScope(w, opens) }),
      subtitle: phrase(
        w,
        'This bot is lent to you. Whoever lends it may learn what it reads there.',
      ),
      tool: 'request_access',
      opens,
    };
    return { ...askForCard(turn, card), call };
  },
  work({ w, botId }, _, agreed) {
    if (typeof agreed?.opens === 'string') allow(w, botId, agreed.opens);
    return 'This is open to you now: its tools are there.';
  },
};
