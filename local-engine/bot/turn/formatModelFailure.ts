import { APICallError } from 'ai';
import { isAuthErrorLine, isQuotaErrorLine } from '../../../src/i18n/errorLines';
import { createMask } from '../../base/createMask';
import { fillTemplate, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { readErrorMessage } from '../../integrations/models/callService';
import { toModelError } from '../../integrations/models/modelErrors';
import { findModel, modelServerAccess } from '../../integrations/models/providers';
import type { ModelSelection } from '../../wire';
import { findRoom } from '../../workspaces/rooms';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';

const MAX_REASON_LENGTH = 200;

/** Providers may repeat parts of the key and the ids of accounts and requests in their errors. */
const privatePattern =
  /\b(?:sk|pk|key|gsk|xai|org|proj|req)[-_][\w*.-]{6,}|\bAIza[\w-]+|[\w-]*\*{3,}[\w-]*/g;

function getProviderReason(error: unknown): string {
  if (!APICallError.isInstance(error)) return '';
  try {
    return readErrorMessage(JSON.parse(error.responseBody ?? ''));
  } catch {
    return '';
  }
}

/** The client recognizes the topic of an error by its words, and offers a matching action. */
const getTopic = (text: string) =>
  isAuthErrorLine(text) ? 'sign-in' : isQuotaErrorLine(text) ? 'quota' : null;

/**
 * Returns a provider's error without the sentences that would make the client recognise another
 * topic than in our own message.
 */
export function dropOtherTopics(ours: string, theirs: string): string {
  let result = '';
  for (const sentence of theirs.split(/(?<=[.!?])\s+/)) {
    const more = result ? `${result} ${sentence}` : sentence;
    if (getTopic(`${ours} ${more}`) === getTopic(ours)) result = more;
  }
  return result;
}

/** Explains why a model gave no answer: our own message, followed by the reason of the provider. */
export function formatModelFailure(w: Workspace, choice: ModelSelection, error: unknown): string {
  const { message, values } = toModelError(error);
  const ours = translate(w, message, values);
  const provider = findModel(w, choice)?.provider;
  const { key = '', headers = {} } = provider ? modelServerAccess(w, provider) : {};
  const secrets = [key, ...Object.values(headers)].filter((value) => value.length > 5);
  const theirs = createMask(secrets)(getProviderReason(error))
    .replace(privatePattern, '…')
    // Removes Markdown characters, because the reason is inserted into Markdown text.
    .replace(/[*`<>]|(?<=\])(?=\()/g, ' ');
  const reasonText = dropOtherTopics(
    fillTemplate(message, values),
    toSingleLine(theirs, MAX_REASON_LENGTH),
  );
  return reasonText
    ? `${ours} ${translate(w, 'It says: “{words}”', { words: reasonText }).replace(
        /(?<![.!?…])([”»])$/,
        '$1.',
      )}`
    : ours;
}

/**
 * Says whom to ask about a model that somebody else pays for. What its provider says concerns
 * only that person, who reads it in their own workspace.
 */
export function formatForeignModelFailure(w: Workspace, isHosted = false): string {
  if (!findRoom(w, w.accountId)) {
    const text =
      'The model that comes with this bot does not answer. Try again later, or ask its owner.';
    return translate(w, text);
  }
  // The members of a room read different languages, so the text is translated for each of them.
  return isHosted
    ? 'My model does not answer. Try again later, or ask the owner of this room, who pays for me.'
    : 'My model does not answer. Try again later, or ask my owner, who pays for me.';
}

/**
 * Explains why a fallback model answers. The notice avoids the words by which the client would
 * recognize the whole answer as an error.
 */
export function formatFallbackNotice(w: Workspace, reason: string, name: string): string {
  const why = getTopic(reason) ? translate(w, 'The model is busy.') : reason;
  return translate(w, '{reason} {name} takes over.', { reason: why, name });
}
