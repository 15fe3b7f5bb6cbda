/*
 * Walks through a message record and checks the type of its fields, so that code which reads the
 * record later can rely on their shape. `checkMessage` is the entry for a whole message and passes
 * cards, calls and attachments on to smaller checks, while `checkRunningCall` covers a call that
 * has no message around it. Nothing is returned or changed, so a failed check can only show as an
 * exception, and the first one ends the walk.
 */
import type { Input } from '../../base/http/input';
import { isTextLine } from '../../base/texts/translatableText';

/** Checks fields that may be missing, but otherwise hold texts. */
function checkTexts(record: Input | undefined, ...fields: string[]): void {
  // An absent record passes, so callers can hand over the result of `optionalRecord` directly.
  for (const field of fields) record?.optionalText(field);
}

/** Checks a field with texts that are translated for each reader. */
function requireLines(record: Input, field: string, lines: unknown): void {
  // An empty array passes, but a missing field does not. Single texts arrive wrapped in an array
  // to share this check.
  if (Array.isArray(lines) && lines.every(isTextLine)) return;
  throw record.bad(field, 'must hold texts with their values');
}

function checkCard(card: Input): void {
  card.text('title');
  checkTexts(card, 'subtitle', 'requestId', 'requestType', 'tool', 'allowKey', 'allowScope');
  checkTexts(card, 'answered', 'answeredText', 'allowedFor', 'stepId');
  for (const list of ['options', 'alsoFor', 'newlyAllowed']) card.texts(list);
  const words = card.optionalRecord('words');
  if (words) {
    requireLines(words, 'head', [words.fields.head]);
    // Once `words` exists, its head and lines are required. Only the note may be absent.
    requireLines(words, 'lines', words.fields.lines);
    if (words.has('note')) requireLines(words, 'note', [words.fields.note]);
  }
  const routine = card.optionalRecord('routineRequest');
  checkTexts(routine, 'name', 'prompt', 'routineId');
  // A routine request needs a schedule, but the fields inside the schedule are not checked here.
  routine?.record('schedule');
  checkTexts(card.optionalRecord('webhookRequest'), 'id');
  checkTexts(card.optionalRecord('threadRequest'), 'threadId', 'title');
  checkTexts(card.optionalRecord('teamSetupRequest'), 'name', 'description', 'botId');
}

function checkCall(call: Input): void {
  call.text('id');
  call.text('name');
  call.record('input');
  checkTexts(call, 'site');
  call.optionalRecord('thought')?.text('answer');
}

/** Checks the call that a turn was making, with its name in the chat. */
export function checkRunningCall(step: Input): void {
  step.text('name');
  checkTexts(step, 'label');
  checkCall(step.record('call'));
}

const checkAttachments = (record: Input): void => {
  const picture = record.optionalRecord('cardPicture');
  // The picture of a card must meet the same rules as an ordinary attachment, including a name and
  // a path.
  for (const attachment of [...record.records('attachments'), ...(picture ? [picture] : [])]) {
    attachment.text('name');
    attachment.text('path');
    checkTexts(attachment, 'kind', 'mime');
  }
};

/** Checks a stored message with all of its parts. */
export function checkMessage(message: Input): void {
  message.text('id');
  message.text('text');
  message.oneOf('role', ['user', 'bot']);
  message.optionalTime('at');
  message.optionalTime('turnCompletedAt');
  message.optionalTime('firstAskedAt');
  checkTexts(message, 'kind', 'parentId', 'sendId', 'turnId', 'itemId', 'authorId', 'replyToId');
  checkTexts(message, 'reasoning', 'notice', 'incident', 'saidBefore', 'memoryId', 'loanCode');
  checkTexts(message, 'heardBy', 'copyOf', 'knownDeed', 'runThreadId');
  checkAttachments(message);
  if (message.has('wording')) requireLines(message, 'wording', [message.fields.wording]);
  const asked = message.optionalRecord('ownerAsked');
  asked?.text('wishId');
  // A card may belong to the message itself or to `ownerAsked`, where it is required. Both get the
  // same checks.
  for (const card of [message.optionalRecord('card'), asked?.record('card')]) {
    if (card) checkCard(card);
  }
  message.optionalRecord('widget')?.record('root');
  message.optionalRecord('html')?.text('html');
  message.optionalRecord('secret')?.text('target');
  message.optionalRecord('mutation')?.text('intentId');
  message.optionalRecord('from')?.text('name');
  message.optionalRecord('threadRef')?.text('threadId');
  checkTexts(message.optionalRecord('signIn'), 'site', 'reason', 'need');
  // These parts only have to be records if they are present. Their contents pass unchecked.
  for (const part of ['handoff', 'comm', 'roomRequest', 'digest']) message.optionalRecord(part);
  for (const reaction of message.records('reactions')) {
    reaction.text('emoji');
    reaction.optionalTime('at');
  }
  const tool = message.optionalRecord('tool');
  tool?.text('name');
  checkTexts(tool, 'label', 'output', 'summary');
  for (const call of [message.optionalRecord('call'), ...message.records('callsBehind')]) {
    if (call) checkCall(call);
  }
  // The keys are ids of bots and not fixed names, so they are taken from the record itself.
  // Without `told`, the loop has nothing to do.
  const told = message.optionalRecord('told');
  for (const botId of Object.keys(told?.fields ?? {}))
    checkTexts(told?.record(botId), 'upTo', 'before', 'after');
}
