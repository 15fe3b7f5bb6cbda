/*
 * Pairs each room from listRooms with a find that describes one of its messages, so that a search
 * can show its hits.
 */
import type { Workspace } from '../context';
import { homeOf } from '../homes/rooms';
import type { SoughtRoom } from '../homes/search/query';
import { MessageTeller } from './describeMessages';
import { listRooms } from './people';

/** The rooms in which somebody may search now. */
export const listSoughtRooms = (w: Workspace): SoughtRoom[] =>
  listRooms(w).map((room) => {
    let teller: MessageTeller | undefined;
    return {
      id: room.id,
      threadId: room.threadId,
      find(messageId) {
        // Made at the first find, then kept for later ones.
        teller ??= new MessageTeller(homeOf(w, room), room);
        return teller.find(messageId);
      },
    };
  });
