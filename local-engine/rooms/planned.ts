import { startNext } from '../bot/turn/conversation';
import type { Workspace } from '../context';
import type { Routine, Run } from '../homes/routines/routines';
import { addMessage } from '../homes/threads/messages';
import { isUsedUp } from './budget';
import { lookUpRoom } from './rooms';
import { ask } from './say';

/** What a bot has planned in a room is done there, for everybody to read. Tells how it began, or nothing
 * outside of rooms. */
export function beginInRoom(
  home: Workspace,
  { botId, prompt }: Pick<Routine, 'botId' | 'prompt'>,
): Run['status'] | undefined {
  const room = lookUpRoom(home, home.accountId);
  if (!room) return undefined;
  if (room.settings.isPaused || isUsedUp(home, room)) return 'missed';
  const planned = { role: 'user', text: prompt, automation: true } as const;
  ask({ home, room }, botId, addMessage(home, room.threadId, planned));
  startNext(home, room.threadId);
  return 'completed';
}
