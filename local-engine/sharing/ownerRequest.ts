import { isDeepStrictEqual } from 'node:util';
import { newId } from '../base/ids';
import { type TextValues, translate } from '../base/texts/language';
import {
  type CardText,
  formatCard,
  formatMarkdown,
  hideInCardText,
  type TextLine,
  type TranslatableText,
} from '../base/texts/translatableText';
import type { Answer, Turn } from '../bot/turn/turn';
import type { Workspace } from '../context';
import { emailOf } from '../people/authenticator';
import type { CardRecord, ToolCall } from '../wire';
import { publishBot } from '../workspaces/bots/bots';
import { findRoom } from '../workspaces/rooms';
import { logDecision } from '../workspaces/threads/decisionLog';
import { publishInbox } from '../workspaces/threads/inboxRows';
import { addMessage } from '../workspaces/threads/messages';
import { createThread } from '../workspaces/threads/threads';
import { addRequest } from '../workspaces/threads/userRequests';
import { createVaultMask } from '../workspaces/vault/secrets';
import type { LastingYes } from './grants';
import type { ChangeQuestion } from './guestFileRules';
import type { Loan } from './loan';

/** What a guest's bot wants to do with something that belongs to the owner. */
interface GuestAction extends CardRecord {
  tool: string;
  values?: TextValues;
}

/**
 * The guest's message that waits for the owner's answer. Stored on the owner's card as
 * `guestWish`.
 */
export interface GuestRequest {
  grantId: string;
  threadId: string;
  wishId: string;
}

function getGuestThread(owner: Workspace, botId: string): string {
  const open = owner.db.first<{ id: string }>(
    "SELECT id FROM threads WHERE botId = ? AND archivedAt IS NULL AND record ->> '$.forGuests'",
    botId,
  );
  if (open) return open.id;
  const title = translate(owner, 'Questions from guests');
  return createThread(owner, { botId, title, settings: { forGuests: true } }).id;
}

function getGuestName(owner: Workspace, guestId: string): TextLine {
  const room = findRoom(owner, guestId)?.settings.title;
  // Its title can be the address of a person.
  if (room !== undefined) return { text: 'The room “{room}”', values: { room } };
  return emailOf(owner, guestId) ?? { text: 'A guest' };
}

/**
 * Notifies the owner of a bot about a guest's request for access. The request stays in the
 * owner's inbox until it is answered on the page "Codes & access".
 */
export function notifyOwner(
  owner: Workspace,
  { id, botId, guestId }: { id: string; botId: string; guestId: string },
  text: string,
): void {
  const threadId = getGuestThread(owner, botId);
  const wording = { text, values: { guest: getGuestName(owner, guestId) } };
  const message = { role: 'bot', text: formatMarkdown(owner, wording), wording } as const;
  const { id: messageId } = addMessage(owner, threadId, message);
  addRequest(owner, { id, botId, threadId, messageId, kind: 'access', state: 'open' });
  publishInbox(owner);
  publishBot(owner, botId, threadId);
}

export function sendCardToOwner(
  owner: Workspace,
  botId: string,
  wording: TranslatableText,
  card: CardRecord & { tool: string },
): void {
  const requestId = newId();
  const target = { botId, threadId: getGuestThread(owner, botId) };
  const request = { requestId, requestType: 'permission' as const, options: ['Allow', 'Deny'] };
  addMessage(owner, target.threadId, {
    role: 'bot',
    text: formatMarkdown(owner, wording),
    wording,
    card: { ...card, ...request, allowSession: false },
  });
  const log = { requestId, tool: card.tool, ...target };
  logDecision(owner, { ...log, decision: 'card-shown', source: 'card' });
  publishBot(owner, target.botId, target.threadId);
}

const getCardText = ({ title, values, subtitle = '', words }: GuestAction): CardText =>
  words ?? { head: { text: title, values }, lines: [subtitle] };

/**
 * Asks the owner to approve an action of a guest's bot, even if they always allow this action for
 * themselves. The owner sees the action, but not the conversation. The guest's turn ends here,
 * and the owner's answer starts the next one.
 */
export function askOwner(
  turn: Turn,
  loan: Loan,
  // Leaves out `allowKey`: if the owner has chosen "always allow" for an action, this never
  // applies to guests.
  { allowKey: _, values, ...action }: GuestAction,
  call: ToolCall,
): Answer {
  const { w, threadId } = turn;
  const { owner, invite, grant } = loan;
  const text = getCardText({ ...action, values });
  const words = hideInCardText(text, createVaultMask(w));
  // Only the owner's own passwords are hidden: a guest could save as a password what the owner must not
  // see. The guest sees none of this, or they could guess passwords.
  const ownerWords = hideInCardText(text, createVaultMask(owner));
  const shown = formatCard(owner, ownerWords);
  const atEnd = () => {
    const wishId = newId();
    const guest = getGuestName(owner, grant.guestId);
    const guestWish: GuestRequest = { grantId: grant.id, threadId, wishId };
    const question = {
      text: '**{guest}** is working with me and needs your approval:',
      values: { guest },
    };
    sendCardToOwner(owner, invite.botId, question, {
      ...action,
      ...shown,
      words: ownerWords,
      // The guest's own text can contain "•••" too.
      hidesText: !isDeepStrictEqual(shown, formatCard(owner, text)),
      guestWish,
    });
    const card = { ...action, ...formatCard(w, words), words, lentCall: true };
    return { ownerAsked: { wishId, card } };
  };
  const wording = {
    text: "I have asked the owner of this bot: **{title}** I'll continue as soon as they answer.",
    values: { title: words.head },
  };
  return { text: formatMarkdown(w, wording), wording, call, beforeStore: atEnd };
}

/** Says what the owner would allow for good, and what that means. */
function describeLastingYes({ codeFolder, program }: LastingYes): TranslatableText[] {
  if (codeFolder)
    return [
      { text: 'Write files in {folder}, for good?', values: { folder: codeFolder.path } },
      { text: 'Some may run one day, also in programs that are connected to Tolva.' },
    ];
  if (program)
    return [
      { text: 'Change things with “{service}”, for good?', values: { service: program } },
      { text: 'It may reach more than the lent folders, and write programs that run one day.' },
    ];
  return [];
}

/** Asks for more than the action: whether the guest may do the like from now on. */
function askForGood(action: GuestAction, lastingYes: LastingYes): GuestAction {
  const [title, risk] = describeLastingYes(lastingYes);
  if (!title || !risk) return action;
  const { head, lines } = getCardText(action);
  const words = { head: title, lines: [risk, head, ...lines] };
  return { ...action, lastingYes, allowedFor: 'always', words };
}

/**
 * Asks the owner to approve a change, if the terms of the loan or its files require it. Otherwise it is
 * allowed at once: the approval is logged, and null is returned.
 */
export function askOwnerIfNeeded(
  turn: Turn,
  loan: Loan,
  action: GuestAction,
  call: ToolCall,
  question: ChangeQuestion | null,
): Answer | null {
  const { owner, invite } = loan;
  if (invite.terms.computer?.asksFirst) return askOwner(turn, loan, action, call);
  if (question) return askOwner(turn, loan, askForGood(action, question), call);
  const log = { requestId: newId(), tool: action.tool, botId: invite.botId, threadId: '' };
  logDecision(owner, { ...log, decision: 'auto-approved', source: 'rule' });
  return null;
}
