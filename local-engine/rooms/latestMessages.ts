import { languageOf } from '../base/texts/language';
import type { RoomContext } from './roomMembers';
import { RoomMessageSerializer } from './roomMessageSerializer';

/** More than a page shows at first. The client requests earlier messages when it needs them. */
const PAGE_SIZE = 100;

const MAX_CACHED = 10;

type Messages = ReturnType<RoomMessageSerializer['listLatest']>;
const cache = new Map<string, { version: string; messages: Messages }>();

/**
 * After an event, all pages of a room request its messages at once. The result is cached for each
 * language until the next event.
 */
export function readLatestMessages({ workspace, room }: RoomContext): Messages {
  const version = workspace.events.lastEventId(room.id);
  const key = `${languageOf(workspace)} ${room.id}`;
  const cached = cache.get(key);
  if (version && cached?.version === version) return cached.messages;
  const messages = new RoomMessageSerializer(workspace, room).listLatest(PAGE_SIZE);
  cache.delete(key);
  cache.set(key, { version, messages });
  const [oldest] = cache.keys();
  if (cache.size > MAX_CACHED && oldest) cache.delete(oldest);
  return messages;
}
