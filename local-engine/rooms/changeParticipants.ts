import { ApiError, notFound } from '../base/http/apiError';
import { withdrawRequests } from '../bot/approvals/decide';
import { workspaceOf } from '../context';
import { findBot } from '../workspaces/bots/bots';
import { saveAddedNotice } from './addedNotices';
import { borrowBot } from './borrowBot';
import { clearBudgetRequest } from './budgetRequests';
import { listDirectory } from './directory';
import { addBotAsMember } from './memberBots';
import {
  addBotToRoom,
  listRoomBots,
  type Payer,
  type RoomBot,
  removeBotFromRoom,
} from './roomBots';
import { blockInvitesFor, unblockInvitesFor } from './roomInvites';
import {
  addMember,
  isAdmin,
  type RoomContext,
  removeMember,
  requireRoomAdmin,
} from './roomMembers';

export const participantKinds = ['person', 'bot', 'concierge'] as const;

interface NewParticipant {
  kind: (typeof participantKinds)[number];
  id: string;
  payer: Payer;
}

/** Members add their own bots. Only admins add other people and their bots. */
export async function addParticipant(
  context: RoomContext,
  { kind, id, payer }: NewParticipant,
): Promise<void> {
  const { workspace, room } = context;
  const personWorkspace = workspaceOf(workspace, workspace.person);
  if (kind === 'concierge') {
    throw new ApiError(503, 'no_concierge', 'This Tolva has no concierge to call.');
  }
  if (kind === 'bot' && findBot(personWorkspace, id)) {
    // In a client portal, only admins may add bots for which the room pays.
    if (payer === 'room' && room.settings.kind === 'client_portal') requireRoomAdmin(context);
    if (isAdmin(workspace, room)) addBotToRoom(context, id, payer);
    else addBotAsMember(context, id, payer);
    return;
  }
  const directory = await listDirectory(personWorkspace);
  // Checked after the pause, in which the person may have lost this right.
  requireRoomAdmin(context);
  const known = directory.find((one) => one.kind === kind && one.id === id);
  if (kind === 'bot') {
    if (!known) throw notFound('bot');
    borrowBot(context, known, payer);
  } else {
    workspace.db.transaction(() => {
      if (!unblockInvitesFor(workspace, room, id) && !known) throw notFound('person');
      if (addMember(workspace, room, id)) saveAddedNotice(context, id);
    });
  }
}

function removeBot(context: RoomContext, { id, bot }: RoomBot): void {
  context.workspace.db.transaction(() => {
    withdrawRequests(context.workspace, context.room.threadId, ({ botId }) => botId === bot.id);
    removeBotFromRoom(context, id);
  });
}

/** Members may leave and remove their own bots. Only admins remove others. */
export function removeParticipant(context: RoomContext, id: string): void {
  const { workspace, room } = context;
  const bot = listRoomBots(workspace).find((one) => one.id === id);
  if ((bot?.ownerId ?? id) !== workspace.person) requireRoomAdmin(context);
  if (bot) {
    removeBot(context, bot);
    return;
  }
  workspace.db.transaction(() => {
    removeMember(context, id);
    // People who leave by themselves may come back by the same invite.
    if (id !== workspace.person) blockInvitesFor(workspace, room, id);
    for (const ownedBot of listRoomBots(workspace).filter(({ ownerId }) => ownerId === id)) {
      removeBot(context, ownedBot);
    }
    clearBudgetRequest(context, id);
  });
}
