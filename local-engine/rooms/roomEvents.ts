import type { FormatEvent } from '../base/events/events';
import { languageOf } from '../base/texts/language';
import { type Workspace, workspaceOf } from '../context';
import type { Frame, RuntimeRecord } from '../wire';
import { type Room, requireRoom } from '../workspaces/rooms';
import { hasTurnCost } from './roomBudget';
import { RoomMessageSerializer } from './roomMessageSerializer';

/** In milliseconds. Each update contains the whole text, so longer answers are sent less often. */
const minUpdateInterval = (text: string): number => Math.max(300, text.length / 20);

interface RoomEvent {
  name: string;
  data: object;
}

/** Translates the events of a room's workspace into those that room pages understand. */
class RoomEventTranslator {
  private readonly workspace: Workspace;
  private lastUpdate = { turnId: '', at: 0 };

  constructor(
    w: Workspace,
    private readonly roomId: string,
  ) {
    // The workspace of the room, with the language of the reader. Nothing else depends on the
    // reader.
    this.workspace = { ...workspaceOf(w, roomId), language: languageOf(w) };
  }

  translate(frame: Frame): RoomEvent[] {
    if (frame.kind === 'room') {
      return frame.name === 'room.message'
        ? this.translateReply(String(frame.data.turnId))
        : [frame];
    }
    if (frame.kind === 'runtime') return this.turn(frame.event);
    if (frame.kind !== 'message' && frame.kind !== 'message.patch') return [];
    const { id, kind } = frame.message;
    const message = kind === 'text' ? this.createSerializer().find(id) : undefined;
    return message ? [{ name: 'room.message', data: { message } }] : [];
  }

  private translateReply(turnId: string): RoomEvent[] {
    const message = this.createSerializer().findReply(turnId);
    return message ? [{ name: 'room.message', data: { message } }] : [];
  }

  private turn({ type, turnId = '', streamKind }: RuntimeRecord): RoomEvent[] {
    const isText = type === 'content.delta' && streamKind === 'assistant_text';
    const isEnd = type === 'turn.completed' || type === 'runtime.error';
    const isStateChange = isEnd || type === 'turn.started';
    if (!isStateChange && !(isText && this.isDue(turnId))) return [];
    const message = this.createSerializer().findReply(turnId);
    if (!message) return [];
    const { turnState: state, text, turnBy: byName, authorName: botHandle } = message;
    const turn = { name: 'room.turn', data: { turnId, state, text, byName, botHandle } };
    if (!isStateChange) return [turn];
    const hasPaid = isEnd && hasTurnCost(this.workspace, this.room, turnId);
    return [
      { name: 'room.message', data: { message } },
      turn,
      ...(hasPaid ? [{ name: 'room.budget', data: {} }] : []),
    ];
  }

  private isDue(turnId: string): boolean {
    const now = Date.now();
    const running = this.workspace.turns.get(this.room.threadId);
    if (running?.id !== turnId) return false;
    const isSame = this.lastUpdate.turnId === turnId;
    if (isSame && now - this.lastUpdate.at < minUpdateInterval(running.draft.text)) return false;
    this.lastUpdate = { turnId, at: now };
    return true;
  }

  private get room(): Room {
    return requireRoom(this.workspace, this.roomId);
  }

  private createSerializer(): RoomMessageSerializer {
    return new RoomMessageSerializer(this.workspace, this.room);
  }
}

const formatters = new WeakMap<object, Map<string, FormatEvent>>();

/**
 * All readers of a room with the same language share a formatter, so that each event is
 * translated once for all of them.
 */
export function getRoomEventFormatter(w: Workspace, roomId: string): FormatEvent {
  const formattersOfRooms = formatters.get(w.events) ?? new Map<string, FormatEvent>();
  formatters.set(w.events, formattersOfRooms);
  const key = `${languageOf(w)} ${roomId}`;
  const format = formattersOfRooms.get(key) ?? createFormatter(w, roomId);
  formattersOfRooms.set(key, format);
  return format;
}

function createFormatter(w: Workspace, roomId: string): FormatEvent {
  const translator = new RoomEventTranslator(w, roomId);
  let last = { data: '', words: '' };
  return (data) => {
    // The event stream calls this once for each reader of an event, so the last result is reused.
    if (data === last.data) return last.words;
    const frame = JSON.parse(data);
    // An event without a name makes the page reload the room, which is necessary only after
    // missed events.
    if (frame.kind === 'hello') return frame.resumed ? ': hello' : `retry: 1000\ndata: ${data}`;
    if (frame.kind === 'ping') return ': ping';
    const roomEvents = translator.translate(frame);
    const events = roomEvents.map(
      ({ name, data }) => `event: ${name}\ndata: ${JSON.stringify(data)}`,
    );
    last = { data, words: events.join('\n\n') };
    return last.words;
  };
}
