import { hashOf } from '../../base/ids';
import type { Workspace } from '../../context';

const deriveId = (...parts: string[]): string => hashOf(parts.join('\0')).slice(0, 32);

/**
 * Returns the id that an imported chat or message gets when its bot gets a new one, so that a
 * later import still recognises it.
 */
export const renewImportedId = (newBotId: string, id: string): string => deriveId(newBotId, id);

/**
 * Returns a function that makes the ids of a bot's imported chats and messages from what
 * identifies them in the export. They are the same in every import.
 */
export function createImportedIds({ db }: Workspace, botId: string) {
  const row = db.first<{ formerIds: string }>('SELECT formerIds FROM bots WHERE id = ?', botId);
  const [first = botId, ...later] = [...(row?.formerIds.split(' ').filter(Boolean) ?? []), botId];
  return (...parts: string[]): string =>
    later.reduce((id, nextBotId) => renewImportedId(nextBotId, id), deriveId(first, ...parts));
}
