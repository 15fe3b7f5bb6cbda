import type { Speak } from '../base/events/events';
import { languageOf } from '../base/words/language';
import { type Workspace, workspaceOf } from '../context';
import { findRoom, type Room } from '../homes/rooms';
import type { Frame, RuntimeRecord } from '../wire';
import { hasSpent } from './budget';
import { MessageTeller } from './describeMessages';

/** Each time a growing answer is told it is told whole: not with every word, and the less often the
 * longer it is. */
const pauseFor = (text: string): number => Math.max(300, text.length / 20);

interface Told {
  name: string;
  data: object;
}

/** Puts the events of a room's home into those that its pages know. */
class Interpreter {
  private readonly home: Workspace;
  /** When the text of a turn was last told. */
  private last = { turnId: '', at: 0 };

  constructor(
    w: Workspace,
    private readonly roomId: string,
  ) {
    // Of who reads, all that counts is the language.
    this.home = { ...workspaceOf(w, roomId), language: languageOf(w) };
  }

  tell(frame: Frame): Told[] {
    if (frame.kind === 'room') {
      return frame.name === 'room.message' ? this.reply(String(frame.data.turnId)) : [frame];
    }
    if (frame.kind === 'runtime') return this.turn(frame.event);
    if (frame.kind !== 'message' && frame.kind !== 'message.patch') return [];
    const { id, kind } = frame.message;
    const message = kind === 'text' ? this.teller().find(id) : undefined;
    return message ? [{ name: 'room.message', data: { message } }] : [];
  }

  private reply(turnId: string): Told[] {
    const message = this.teller().findReply(turnId);
    return message ? [{ name: 'room.message', data: { message } }] : [];
  }

  private turn({ type, turnId = '', streamKind }: RuntimeRecord): Told[] {
    const isText = type === 'content.delta' && streamKind === 'assistant_text';
    const isEnd = type === 'turn.completed' || type === 'runtime.error';
    const isNews = isEnd || type === 'turn.started';
    if (!isNews && !(isText && this.isDue(turnId))) return [];
    const message = this.teller().findReply(turnId);
    if (!message) return [];
    const { turnState: state, text, turnBy: byName, authorName: botHandle } = message;
    const turn = { name: 'room.turn', data: { turnId, state, text, byName, botHandle } };
    if (!isNews) return [turn];
    const hasPaid = isEnd && hasSpent(this.home, this.room, turnId);
    return [
      { name: 'room.message', data: { message } },
      turn,
      ...(hasPaid ? [{ name: 'room.budget', data: {} }] : []),
    ];
  }

  private isDue(turnId: string): boolean {
    const now = Date.now();
    const running = this.home.turns.of(this.room.threadId);
    if (running?.id !== turnId) return false;
    const isSame = this.last.turnId === turnId;
    if (isSame && now - this.last.at < pauseFor(running.draft.text)) return false;
    this.last = { turnId, at: now };
    return true;
  }

  private get room(): Room {
    return findRoom(this.home, this.roomId);
  }

  private teller(): MessageTeller {
    return new MessageTeller(this.home, this.room);
  }
}

const interpreters = new WeakMap<object, Map<string, Speak>>();

/** All who read a room in one language are told the same, so it is put into words once. */
export function speakIn(w: Workspace, roomId: string): Speak {
  const known = interpreters.get(w.events) ?? new Map<string, Speak>();
  interpreters.set(w.events, known);
  const key = `${languageOf(w)} ${roomId}`;
  const speak = known.get(key) ?? makeSpeak(w, roomId);
  known.set(key, speak);
  return speak;
}

function makeSpeak(w: Workspace, roomId: string): Speak {
  const interpreter = new Interpreter(w, roomId);
  let last = { data: '', words: '' };
  return (data) => {
    // The same event for the next reader.
    if (data === last.data) return last.words;
    const frame = JSON.parse(data);
    // Without a name it makes the page read the room anew, which it needs only after a gap.
    if (frame.kind === 'hello') return frame.resumed ? ': hello' : `retry: 1000\ndata: ${data}`;
    if (frame.kind === 'ping') return ': ping';
    const told = interpreter.tell(frame);
    const events = told.map(({ name, data }) => `event: ${name}\ndata: ${JSON.stringify(data)}`);
    last = { data, words: events.join('\n\n') };
    return last.words;
  };
}
