import { Refusal } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { lookUpBot } from '../../homes/bots/bots';
import { listSecrets } from '../../homes/safe/secrets';
import { allow, listAllowed } from '../../homes/threads/decisions';
import { changeMessage, findMessage } from '../../homes/threads/messages';
import { openRequests } from '../../homes/threads/requests';
import { listSshServers } from '../../reach/computers/sshServers';
import { wordsOf } from '../../reach/connectors/toolNames';
import type { CardRecord } from '../../wire';

const known: Record<string, string> = {
  'trigger:create': 'set up any automation',
  'trigger:change': 'change any automation',
  'trigger:remove': 'remove any automation',
  'bot:create': 'create any bot',
  'home:mail': 'read your email',
  'home:github': 'use your GitHub account',
  generate_image: 'draw pictures that cost money',
  generate_video: 'film videos that cost money',
};

function sayServerScope(w: Workspace, id: string, tool: string): string {
  const server = listSshServers(w).find((one) => one.id === id)?.label;
  if (!server) return phrase(w, 'work on a server that is gone');
  const text = tool === 'bash' ? 'run any command on {server}' : 'write any file on {server}';
  return phrase(w, text, { server });
}

const siteOfLogin = (w: Workspace, id: string): string =>
  listSecrets(w, 'login').find((login) => login.id === id)?.site ?? '…';

/** What a bot may do without asking once this key is allowed: more than the card that asks for it
 * shows. */
export function sayScope(w: Workspace, allowKey: string): string {
  const [kind, place = '', ...rest] = allowKey.split(':');
  const tool = rest.join(':');
  switch (kind) {
    case 'browser':
      return phrase(w, 'press, type and send anything on {site}', {
        site: allowKey.slice('browser:'.length),
      });
    case 'address':
      return phrase(w, 'tell {site} anything by its address', {
        site: allowKey.slice('address:'.length),
      });
    case 'login':
      return phrase(w, 'sign in to {site}', { site: siteOfLogin(w, place) });
    case 'task':
      return phrase(w, 'give any task to {name}', {
        name: lookUpBot(w, place)?.settings.name ?? '…',
      });
    case 'mcp':
      if (tool === '*') return phrase(w, 'use {service}', { service: place });
      return phrase(w, 'use “{tool}” in {service} for anything', {
        tool: wordsOf(tool),
        service: place,
      });
    case 'server':
      return sayServerScope(w, place, tool);
    default:
      return phrase(w, known[allowKey] ?? allowKey);
  }
}

/** Everything that a bot may do without asking, as its owner reads it. */
export const describeAllowed = (w: Workspace, botId: string) =>
  listAllowed(w, botId).map((one) => ({ ...one, scope: sayScope(w, one.allowKey) }));

const yeses = {
  once: 'Allow once',
  here: 'Allow in this chat ({scope})',
  always: 'Allow always ({scope})',
};

/** What an answered card holds of the yes; in words only where it could be given for longer. */
export const sayYes = (w: Workspace, { allowKey }: CardRecord, allowedFor: keyof typeof yeses) => ({
  allowedFor,
  answeredText: allowKey && phrase(w, yeses[allowedFor], { scope: sayScope(w, allowKey) }),
});

/** Allows for good what a card asks for that still waits for its answer, and marks the card: its answer
 * follows, and may still be a no. */
export function allowAsked(w: Workspace, botId: string, threadId: string, allowKey: string): void {
  const asking = openRequests(w, threadId).filter(
    (request) =>
      request.botId === botId &&
      findMessage(w, threadId, request.messageId).card?.allowKey === allowKey,
  );
  if (asking.length === 0) throw new Refusal(409, 'already_decided', 'This was already decided.');
  allow(w, botId, allowKey);
  for (const { messageId } of asking) {
    changeMessage(w, threadId, messageId, ({ card }) => ({
      card: card && { ...card, allowedFor: 'always' },
    }));
  }
}
