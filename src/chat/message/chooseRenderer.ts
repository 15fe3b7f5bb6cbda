import type { Message } from '../../engine/records/types';
import { isAuthErrorLine, isAuthNotice, isQuotaErrorLine, isQuotaNotice } from '../../i18n/botText';
import type { ToolActivityMode } from '../activity/toolMode';
import { handoffDirection } from '../activity/turns/handoffDirection';

export type MessageRenderer =
  | 'message'
  | 'handoff'
  | 'agent'
  | 'agent-with-changes'
  | 'step'
  | 'run'
  | 'screen'
  | 'quota'
  | null;

const isDigestText = (text: string) => /^\s*\[digest\]/i.test(text);

const hasChanges = ({ digest }: Message) => {
  const { changed = [], added = [], deleted = [] } = digest?.files ?? {};
  return Boolean(digest?.memory?.length || changed.length || added.length || deleted.length);
};

/** Steps that are folded together. A failed sign-in stands alone; a spent quota has its banner. */
export const isFoldedStep = (message: Message): boolean =>
  message.kind === 'activity' &&
  !isAuthErrorLine(message.activity?.name) &&
  !isQuotaErrorLine(message.activity?.name);

/** How a message is drawn; null for one that shows nothing. The first rule that fits decides. */
export function chooseRenderer(message: Message, mode: ToolActivityMode): MessageRenderer {
  const { kind, role, text, activity } = message;
  const isBot = role === 'bot';
  const isSignIn = isAuthNotice(text);
  const isFromTeam = message.digest ?? message.handoff ?? message.threadRef ?? message.comm;

  if (isFromTeam && !isSignIn) {
    if (handoffDirection(message)) return 'handoff';
    return hasChanges(message) ? 'agent-with-changes' : 'agent';
  }
  if (kind === 'activity') {
    if (isQuotaErrorLine(activity?.name)) return null;
    if (isAuthErrorLine(activity?.name) || mode === 'detailed') return 'step';
    return mode === 'hidden' ? null : 'run';
  }
  if (kind === 'screen') return 'screen';
  if (isBot && isQuotaNotice(text)) return 'quota';
  if ((kind === 'digest' || isDigestText(text)) && !(isBot && isSignIn)) return null;
  return 'message';
}

/** A draft is drawn as soon as it has something to say. */
export const isDraftShown = (text: string): boolean => text !== '' && !isDigestText(text);
