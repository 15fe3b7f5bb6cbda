import { readFileSync } from 'node:fs';
import type { AssistantContent, ModelMessage, UserContent } from 'ai';
import type { Workspace } from '../../context';
import { findFileByPath } from '../../homes/files/files';
import { attachmentsIn, withoutTags } from '../../homes/threads/attachments';
import { findMessage, lookUpMessage } from '../../homes/threads/messages';
import { findThread } from '../../homes/threads/threads';
import type { AttachmentRecord, CardRecord, MessageRecord, ToolCall } from '../../wire';
import { keepResultsWithin } from './withinRoom';

/** How much of a tool's result and of an attached text a model is shown. */
const MAX_TEXT = 30_000;
const MAX_PICTURE = 8 * 1024 * 1024;

export const shorten = (text: string, most = MAX_TEXT): string =>
  text.length <= most
    ? text
    : `${text.slice(0, most)}\n[… ${text.length - most} more characters were left out]`;

/** The branch being shown, back to where the bot's context begins; oldest first. */
export function readBranch(w: Workspace, threadId: string): MessageRecord[] {
  const { leafId, settings } = findThread(w, threadId);
  const branch: MessageRecord[] = [];
  for (let id = leafId; id !== null && id !== settings.contextFrom; ) {
    const message = findMessage(w, threadId, id);
    branch.push(message);
    id = message.parentId;
  }
  return branch.reverse();
}

type Part = Exclude<UserContent, string>[number];

const isText = (mime = '') =>
  mime.startsWith('text/') || /json|xml|yaml|javascript|csv|markdown/.test(mime);

function readAttachment(w: Workspace, { path, name, mime }: AttachmentRecord): Part {
  const file = findFileByPath(w, path);
  const nameless: Part = { type: 'text', text: `[Attached file: ${name}]` };
  if (!file || file.bytes > MAX_PICTURE) return nameless;
  if (file.mime.startsWith('image/')) {
    return { type: 'image', image: readFileSync(w.files.pathOf(file.id)), mediaType: file.mime };
  }
  if (!isText(mime ?? file.mime)) return nameless;
  // Whoever wrote the file cannot end it early and go on as the user.
  const text = readFileSync(w.files.pathOf(file.id), 'utf8').replace(/<\/file/gi, '<\\/file');
  return { type: 'text', text: `<file name="${name}">\n${shorten(text)}\n</file>` };
}

function readQuestion(w: Workspace, { text }: MessageRecord, withFiles: boolean): UserContent {
  const files = attachmentsIn(w, text);
  const words = withoutTags(text);
  if (files.length === 0) return words;
  const parts = files.map((file): Part => {
    if (withFiles) return readAttachment(w, file);
    return { type: 'text', text: `[Attached file: ${file.name}]` };
  });
  return words ? [{ type: 'text', text: words }, ...parts] : parts;
}

const MAX_QUOTE = 500;

/** What the user answers, where that is not the message right above. */
function readAnswered(
  w: Workspace,
  threadId: string,
  { replyToId, parentId }: MessageRecord,
): ModelMessage[] {
  if (!replyToId || replyToId === parentId) return [];
  const answered = lookUpMessage(w, threadId, replyToId);
  const words = withoutTags(answered?.text ?? '').trim();
  if (!answered || !words) return [];
  const whose = answered.role === 'user' ? 'their own earlier message' : 'this message of yours';
  const content = `[The user refers to ${whose}: ${shorten(words, MAX_QUOTE)}]`;
  return [{ role: 'user', content }];
}

/** A call with what became of it: every call in a conversation needs its answer. */
const callWithResult = ({ id, name, input }: ToolCall, result: string): ModelMessage[] => [
  { role: 'assistant', content: [{ type: 'tool-call', toolCallId: id, toolName: name, input }] },
  {
    role: 'tool',
    content: [
      {
        type: 'tool-result',
        toolCallId: id,
        toolName: name,
        output: { type: 'text', value: shorten(result) },
      },
    ],
  },
];

/** The pictures that a tool has brought: no result can hold them. */
function readPictures(w: Workspace, attachments: AttachmentRecord[] = []): ModelMessage[] {
  const pictures = attachments.filter(({ kind }) => kind === 'image');
  if (pictures.length === 0) return [];
  const content = pictures.flatMap((picture): Part[] => [
    { type: 'text', text: `[The picture ${picture.name} that came from the tool]` },
    readAttachment(w, picture),
  ]);
  return [{ role: 'user', content }];
}

/** Whether a card asks for a call, which is run for the model with the user's yes. */
export const asksForCall = (card: CardRecord): boolean =>
  // The last one is how cards for paid calls were kept once.
  Boolean(card.serviceCall || card.ownCall || card.serverCall || card.paidCall);

export const isAllowedCall = ({ card }: MessageRecord): boolean =>
  card?.answered === 'Allow' && asksForCall(card);

/** What the user said to a card, as far as it is not a message of its own. */
function outcomeOf(message: MessageRecord): string | null {
  const { card, widget, secret, signIn, mutation } = message;
  if (isAllowedCall(message)) {
    return 'The user said yes, but this has not been done yet. Call it again.';
  }
  if (card?.answered === 'Deny') {
    const why = card.denyReason ? ` They say: ${String(card.denyReason)}` : '';
    return `The user said no.${why} Do not try this again unless they ask for it.`;
  }
  if (card?.answered) return `The user chose: ${card.answeredText ?? card.answered}`;
  if (widget?.settled) return `The user filled the form in: ${JSON.stringify(widget.settled)}`;
  if (secret?.savedAt || secret?.provided) return 'The user put it into the vault.';
  if (signIn?.usesLogin) return 'You may use the saved login of this site: call fill_login.';
  if (signIn?.done) return 'The user has signed in.';
  if (secret?.dismissed || signIn?.cancelled) {
    return 'The user does not want to do this now. Do not ask again unless they speak of it.';
  }
  if (mutation?.outcome) return mutation.outcome;
  const isOpen = card || widget || secret || signIn || mutation;
  return isOpen ? 'The user has not answered this.' : null;
}

/** The cards whose call the user has allowed: those that were done since, as a step below them
 * tells, and those that still wait for it. */
export function findAllowed(branch: MessageRecord[]) {
  const done = new Set<MessageRecord>();
  // Some servers use the same few ids again and again, so the order counts.
  const waiting = new Map<string, MessageRecord>();
  for (const message of branch) {
    const { call, kind } = message;
    if (!call) continue;
    const allowed = waiting.get(call.id);
    if (isAllowedCall(message)) waiting.set(call.id, message);
    else if (kind === 'activity' && allowed) {
      done.add(allowed);
      waiting.delete(call.id);
    }
  }
  return { done, waiting: [...waiting.values()] };
}

interface PartialTurn {
  afterId: string;
  partialText: string;
}

/** The conversation as a model reads it. */
export function readHistory(
  w: Workspace,
  threadId: string,
  { withFiles = true, room = Number.POSITIVE_INFINITY } = {},
): ModelMessage[] {
  const branch = readBranch(w, threadId);
  const stopped = new Map(
    w.db
      .all<PartialTurn>(
        `SELECT afterId, partialText FROM turns
          WHERE threadId = ? AND state = 'stopped' AND partialText IS NOT NULL`,
        threadId,
      )
      .map(({ afterId, partialText }) => [afterId, partialText]),
  );
  const { done } = findAllowed(branch);
  const lastQuestion = branch.findLast(({ role }) => role === 'user');
  const lastAsked = lastQuestion ? branch.indexOf(lastQuestion) : 0;
  const messages = branch.flatMap((message, index): ModelMessage[] => {
    const { id, role, kind, text, call, tool, turnSucceeded, mutation, from } = message;
    const told: ModelMessage[] = [];
    if (role === 'user') {
      const content = readQuestion(w, message, withFiles && message === lastQuestion);
      told.push(...readAnswered(w, threadId, message), { role: 'user', content });
    } else if (from && text) {
      told.push({ role: 'user', content: `[The bot ${from.name} asks you:]\n${text}` });
    } else if (kind === 'activity') {
      if (call) told.push(...callWithResult(call, tool?.output ?? ''));
    } else {
      const isNotice = message.turnTerminal && turnSucceeded === false;
      // A model that reads the link to a decision makes up others like it.
      if (text.trim() && !isNotice && !mutation) told.push({ role: 'assistant', content: text });
      const outcome = outcomeOf(message);
      if (call && !done.has(message)) told.push(...callWithResult(call, outcome ?? 'Done.'));
      else if (outcome && !call) told.push({ role: 'user', content: `[${outcome}]` });
      if (withFiles && index > lastAsked) told.push(...readPictures(w, message.attachments));
    }
    const unfinished = stopped.get(id);
    if (unfinished) {
      told.push({
        role: 'assistant',
        content: `${unfinished}\n[The user stopped this answer here]`,
      });
    }
    return told;
  });
  return joinTurns(keepResultsWithin(messages, room));
}

const asParts = (content: AssistantContent | UserContent) =>
  typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;

/** Many servers refuse two messages of the same speaker in a row, and an assistant who begins. */
function joinTurns(messages: ModelMessage[]): ModelMessage[] {
  const joined: ModelMessage[] = [];
  if (messages[0]?.role === 'assistant') {
    joined.push({ role: 'user', content: '[The user has opened the chat]' });
  }
  for (const message of messages) {
    const last = joined.at(-1);
    if (last?.role === 'user' && message.role === 'user') {
      last.content = [...asParts(last.content), ...asParts(message.content)] as UserContent;
    } else if (last?.role === 'assistant' && message.role === 'assistant') {
      last.content = [...asParts(last.content), ...asParts(message.content)] as AssistantContent;
    } else joined.push({ ...message });
  }
  return joined;
}
