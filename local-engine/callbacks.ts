import { describeApproval, describeCardScope } from './bot/approvals/approvalScope';
import type { TurnBudget } from './bot/turn/budget';
import { receiveMessage } from './bot/turn/receiveMessage';
import type { Workspace } from './context';
import { closeLocalAccess } from './integrations/settings/localAccess';
import { applyRoomAnswer } from './rooms/borrowBot';
import { HostBudget } from './rooms/hostBudget';
import { describeRoomToBot, formatHistoryForBot } from './rooms/roomPrompt';
import { describeSharedBot } from './sharing/describeSharing';
import { findLoan, getBrowserAccess } from './sharing/loan';
import { clearAnsweredRequests } from './showcase/listingRequests';
import { seedWorkspace } from './workspaces/seed/seedWorkspace';

/**
 * Functions of upper layers that lower layers need but must not import. The engine gets them when
 * it opens.
 */
export const callbacks = {
  applyRoomAnswer,
  clearAnsweredRequests,
  closeLocalAccess,
  getBrowserAccess,
  /** Whether somebody else lends this bot, who could read with its model what it finds. */
  isBorrowed: (w: Workspace, botId: string): boolean => findLoan(w, botId) !== undefined,
  describeSharedBot,
  formatHistoryForBot,
  openHostBudget: (...of: ConstructorParameters<typeof HostBudget>): TurnBudget =>
    new HostBudget(...of),
  receiveMessage,
  describeCardScope,
  describeApproval,
  seedWorkspace,
  describeRoomToBot,
};

export type Callbacks = typeof callbacks;
