import { APICallError } from 'ai';
import { isAuthErrorLine, isQuotaErrorLine } from '../../../src/i18n/failureLines';
import { withoutSecrets } from '../../base/hidden';
import { fill, phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { inOneLine } from '../../homes/threads/oneLine';
import { reasonIn } from '../../reach/models/askService';
import { explainFailure } from '../../reach/models/failures';
import { accessTo, findModel } from '../../reach/models/providers';
import type { ModelSelection } from '../../wire';

const MOST = 200;

/** Makers repeat a part of the key, and name accounts and requests. */
const privateWord =
  /\b(?:sk|pk|key|gsk|xai|org|proj|req)[-_][\w*.-]{6,}|\bAIza[\w-]+|[\w-]*\*{3,}[\w-]*/g;

function wordsOf(error: unknown): string {
  if (!APICallError.isInstance(error)) return error instanceof Error ? '' : reasonIn({ error });
  try {
    return reasonIn(JSON.parse(error.responseBody ?? ''));
  } catch {
    return '';
  }
}

/** The client tells by its words what a failure is about, and offers what helps against it. */
const topicOf = (text: string) =>
  isAuthErrorLine(text) ? 'sign-in' : isQuotaErrorLine(text) ? 'quota' : null;

/** As much of what a maker says as leaves the topic of our own sentence as it is. */
export function keepToTopic(ours: string, theirs: string): string {
  let kept = '';
  for (const sentence of theirs.split(/(?<=[.!?])\s+/)) {
    const more = kept ? `${kept} ${sentence}` : sentence;
    if (topicOf(`${ours} ${more}`) === topicOf(ours)) kept = more;
  }
  return kept;
}

/** Why a model gave no answer: our own sentence, and the reason of its maker behind it. */
export function sayFailure(w: Workspace, choice: ModelSelection, error: unknown): string {
  const { message, values } = explainFailure(error);
  const ours = phrase(w, message, values);
  const provider = findModel(w, choice)?.provider;
  const { key = '', headers = {} } = provider ? accessTo(w, provider) : {};
  const secrets = [key, ...Object.values(headers)].filter((value) => value.length > 5);
  const theirs = withoutSecrets(wordsOf(error), secrets)
    .replace(privateWord, '…')
    // It stands in a text with marks of its own.
    .replace(/[*`<>]|(?<=\])(?=\()/g, ' ');
  const words = keepToTopic(fill(message, values), inOneLine(theirs, MOST));
  return words ? `${ours} ${phrase(w, 'It says: “{words}”', { words })}` : ours;
}

/** Why a backup goes on. Its answer begins with this, and must not be taken for a failure itself. */
export function sayHandover(w: Workspace, reason: string, name: string): string {
  const why = topicOf(reason) ? phrase(w, 'The model is busy.') : reason;
  return phrase(w, '{reason} {name} goes on.', { reason: why, name });
}
