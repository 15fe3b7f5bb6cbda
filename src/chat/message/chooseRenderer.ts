import { getErrorWords, isDigestText } from '../../engine/records/errorWords';
import type { Message } from '../../engine/records/types';
import { isAuthErrorLine, isAuthNotice, isQuotaErrorLine, isQuotaNotice } from '../../i18n/botText';
import type { ToolActivityMode } from '../activity/toolMode';
import { handoffDirection } from '../activity/turnActivity/handoffDirection';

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

const hasChanges = ({ digest }: Message) => {
  const { changed = [], added = [], deleted = [] } = digest?.files ?? {};
  return Boolean(digest?.memory?.length || changed.length || added.length || deleted.length);
};

/**
 * Returns true for steps that are grouped into one line. Failed sign-ins are shown separately,
 * and quota errors have a banner.
 */
export const isGroupedStep = (message: Message): boolean =>
  message.kind === 'activity' &&
  !isAuthErrorLine(getErrorWords(message)) &&
  !isQuotaErrorLine(getErrorWords(message));

/** Returns how to render a message, or null to hide it. The first matching rule counts. */
export function chooseRenderer(message: Message, mode: ToolActivityMode): MessageRenderer {
  const { kind } = message;
  const errorWords = getErrorWords(message);
  const isSignInNotice = isAuthNotice(errorWords);
  const isFromTeam = message.digest ?? message.handoff ?? message.threadRef ?? message.comm;

  if (isFromTeam && !isSignInNotice) {
    if (handoffDirection(message)) return 'handoff';
    return hasChanges(message) ? 'agent-with-changes' : 'agent';
  }
  if (kind === 'activity') {
    if (isQuotaErrorLine(errorWords)) return null;
    if (isAuthErrorLine(errorWords) || mode === 'detailed') return 'step';
    return mode === 'hidden' ? null : 'run';
  }
  if (kind === 'screen') return 'screen';
  if (isQuotaNotice(errorWords)) return 'quota';
  if ((kind === 'digest' || isDigestText(errorWords)) && !isSignInNotice) return null;
  return 'message';
}

/**
 * Returns whether to show an answer that is being written. It is hidden while it is empty, and if
 * it is only a status report of the engine ("[digest] …").
 */
export const isDraftVisible = (text: string): boolean => text !== '' && !isDigestText(text);
