import { newId } from '../base/ids';
import { phrase, type TextValues } from '../base/words/language';
import { type Line, sayCard, sayLine, type Wording } from '../base/words/wording';
import type { Answer, Turn } from '../bot/turn/turn';
import type { Workspace } from '../context';
import { publishBot } from '../homes/bots/bots';
import { lookUpRoom } from '../homes/rooms';
import { logDecision } from '../homes/threads/decisions';
import { tellOfInbox } from '../homes/threads/inboxRows';
import { addMessage } from '../homes/threads/messages';
import { addRequest } from '../homes/threads/requests';
import { createThread } from '../homes/threads/threads';
import { emailOf } from '../people/authenticator';
import type { CardRecord, ToolCall } from '../wire';
import type { Loan } from './loan';

/** What a guest's bot wants to do with something of the owner's. */
interface Wish extends CardRecord {
  tool: string;
  values?: TextValues;
}

/** Whose message waits for the answer of the owner. */
export interface GuestWish {
  grantId: string;
  threadId: string;
  wishId: string;
}

/** The one thread in which an owner reads what the guests of a bot want. */
function threadForGuests(owner: Workspace, botId: string): string {
  const open = owner.db.first<{ id: string }>(
    "SELECT id FROM threads WHERE botId = ? AND archivedAt IS NULL AND record ->> '$.forGuests'",
    botId,
  );
  if (open) return open.id;
  const title = phrase(owner, 'Questions of guests');
  return createThread(owner, { botId, title, settings: { forGuests: true } }).id;
}

const nameOfGuest = (owner: Workspace, guestId: string): Line =>
  lookUpRoom(owner, guestId)?.settings.title ?? emailOf(owner, guestId) ?? { text: 'A guest' };

/** Lets the owner of a bot know what somebody wishes. The answer is given elsewhere, and until then it
 * stands in the inbox. */
export function tellOwner(
  owner: Workspace,
  { id, botId, guestId }: { id: string; botId: string; guestId: string },
  text: string,
): void {
  const threadId = threadForGuests(owner, botId);
  const wording = { text, values: { guest: nameOfGuest(owner, guestId) } };
  const said = { role: 'bot', text: sayLine(owner, wording), wording } as const;
  const { id: messageId } = addMessage(owner, threadId, said);
  addRequest(owner, { id, botId, threadId, messageId, kind: 'access', state: 'open' });
  tellOfInbox(owner);
  publishBot(owner, botId, threadId);
}

/** Puts a card before the owner of a bot, in the thread for its guests. */
export function putBeforeOwner(
  owner: Workspace,
  botId: string,
  wording: Wording,
  card: CardRecord & { tool: string },
): void {
  const requestId = newId();
  const place = { botId, threadId: threadForGuests(owner, botId) };
  const request = { requestId, requestType: 'permission' as const, options: ['Allow', 'Deny'] };
  addMessage(owner, place.threadId, {
    role: 'bot',
    text: sayLine(owner, wording),
    wording,
    card: { ...card, ...request, allowSession: false },
  });
  const log = { requestId, tool: card.tool, ...place };
  logDecision(owner, { ...log, decision: 'card-shown', source: 'card' });
  publishBot(owner, place.botId, place.threadId);
}

/**
 * Puts a wish before the owner of what it needs, whatever the owner has allowed the bot for themselves.
 * They see what is to be done, and nothing of the conversation. The guest's turn ends, and the next one
 * begins with the answer.
 */
export function askOwner(
  turn: Turn,
  loan: Loan,
  // An "always" of the owner's own never covers a guest.
  { title, values, allowKey: _, words: known, ...wish }: Wish,
  call: ToolCall,
): Answer {
  const { w, threadId } = turn;
  const { owner, invite, grant } = loan;
  const words = known ?? { head: { text: title, values }, lines: [wish.subtitle ?? ''] };
  const atEnd = () => {
    const wishId = newId();
    const guest = nameOfGuest(owner, grant.guestId);
    const guestWish: GuestWish = { grantId: grant.id, threadId, wishId };
    const asking = { text: '**{guest}** works with me and needs your yes:', values: { guest } };
    putBeforeOwner(owner, invite.botId, asking, {
      ...wish,
      ...sayCard(owner, words),
      words,
      guestWish,
    });
    const card = { ...wish, ...sayCard(w, words), words, lentCall: true };
    return { ownerAsked: { wishId, card } };
  };
  const wording = {
    text: 'I have asked the owner of this bot: **{title}** I go on as soon as they answer.',
    values: { title: words.head },
  };
  return { text: sayLine(w, wording), wording, call, atEnd };
}

/** Asks unless the owner trusts the guests, which is recorded like any other yes. */
export function askUnlessTrusted(
  turn: Turn,
  loan: Loan,
  wish: Wish,
  call: ToolCall,
): Answer | null {
  const { owner, invite } = loan;
  if (invite.terms.computer?.asksFirst) return askOwner(turn, loan, wish, call);
  const log = { requestId: newId(), tool: wish.tool, botId: invite.botId, threadId: '' };
  logDecision(owner, { ...log, decision: 'auto-approved', source: 'rule' });
  return null;
}
