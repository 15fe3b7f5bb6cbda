/*
 * Gives each approval mode its translated label and checks whether a bot's approval grant covers a
 * thread.
 */
import type { ApprovalMode, Bot } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';

export { effectiveApprovalMode } from '../../../engine/computerGuards';

export function approvalModeLabel(mode: ApprovalMode): string {
  switch (mode) {
    case 'ask':
      return translate('Спрашивать');
    case 'full':
      return translate('Полный доступ');
    case 'edits':
      return translate('Авто-правки');
    case 'auto':
      return translate('Авто-рутина');
    default:
      return translate('Особые права');
  }
}

/** Whether the approval that the user has granted to the bot applies to this thread. */
export function approvalGrantApplies(bot: Bot, threadId: string): boolean {
  const grant = bot.approvalGrant;
  // Without a grant the answer is false. A threadOnly grant that lacks a threadId applies to every
  // thread; with threadId "a" it applies to "a" alone.
  return Boolean(grant) && (!grant?.threadOnly || !grant.threadId || grant.threadId === threadId);
}
