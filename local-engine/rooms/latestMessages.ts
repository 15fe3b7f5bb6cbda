import { languageOf } from '../base/words/language';
import { MessageTeller } from './describeMessages';
import type { Place } from './people';

/** So many messages come with the room: more than a page shows at first. It asks for earlier ones. */
const PAGE = 100;

const MOST_KNOWN = 10;

type Messages = ReturnType<MessageTeller['latest']>;
const known = new Map<string, { stand: string; messages: Messages }>();

/** The messages that come with a room. All of its pages ask for them at the same moment, so they are put
 * into words once for each language, until something happens there. */
export function latestMessages({ home, room }: Place): Messages {
  const stand = home.events.lastOf(room.id);
  const key = `${languageOf(home)} ${room.id}`;
  const last = known.get(key);
  if (stand && last?.stand === stand) return last.messages;
  const messages = new MessageTeller(home, room).latest(PAGE);
  known.delete(key);
  known.set(key, { stand, messages });
  const [oldest] = known.keys();
  if (known.size > MOST_KNOWN && oldest) known.delete(oldest);
  return messages;
}
