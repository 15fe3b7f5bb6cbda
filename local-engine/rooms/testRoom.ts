import { setTimeout as wait } from 'node:timers/promises';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { Guest } from '../sharing/testSharing';
import type { TestEngine } from '../testEngine';

type Json = Record<string, unknown>;

export interface SeenMessage extends Json {
  id: string;
  seqNo: number;
  text: string;
  authorName: string;
  turnId?: string;
  turnState?: string;
  decision?: Json & { approvalId: string };
}

export interface SeenRoom extends Json {
  id: string;
  people: (Json & { id: string; name: string })[];
  bots: (Json & { id: string; handle: string })[];
  messages: SeenMessage[];
  budget: Json;
  activeTurn: { turnId: string; state: string } | null;
  learnings: (Json & { id: string })[];
}

interface Caller {
  call: Guest['call'];
}

/** A room as one of its people uses it. */
export class Seat {
  private sent = 0;

  constructor(
    readonly roomId: string,
    readonly person: Caller,
    readonly headers: Record<string, string>,
    readonly id: string,
  ) {}

  call<Body = Json>(method: string, path: string, body?: unknown) {
    return this.person.call<Body>(method, `/api/rooms/${this.roomId}${path}`, body);
  }

  async read(): Promise<SeenRoom> {
    return (await this.call<{ room: SeenRoom }>('GET', '')).body.room;
  }

  /** Every message, page by page. */
  async readAll(): Promise<SeenMessage[]> {
    const all: SeenMessage[] = [];
    for (let before = ''; ; before = `?before=${Math.ceil(all[0]?.seqNo ?? 0)}`) {
      const path = `/messages${before}`;
      const { messages } = (await this.call<{ messages: SeenMessage[] }>('GET', path)).body;
      if (messages.length === 0) return all;
      all.unshift(...messages);
    }
  }

  say(text: string, mentions: string[] = [], clientMessageId = this.nextKey()) {
    return this.call('POST', '/messages', { text, mentions, clientMessageId });
  }

  nextKey(): string {
    this.sent += 1;
    return `${this.id} ${this.sent}`;
  }

  /** The room once nobody speaks or waits to speak any more. */
  async quiet(): Promise<SeenRoom> {
    for (;;) {
      const room = await this.read();
      const isBusy = (state = '') => ['queued', 'working'].includes(state);
      const isQuiet = room.messages.every(({ turnState }) => !isBusy(turnState));
      if (isQuiet && !isBusy(room.activeTurn?.state)) return room;
      await wait(20);
    }
  }
}

/** Opens a room of the owner of this computer and lets further people in by its link. */
export async function openRoom(tolva: TestEngine, emails: string[], wanted: Json = {}) {
  const body = { title: 'Launch', trustTier: 'team_office', kind: 'project_group', ...wanted };
  const { body: made } = await tolva.call<{ room: SeenRoom }>('POST', '/api/rooms', body);
  const { id } = made.room;
  const owner = new Seat(id, tolva, {}, LOOPBACK_ACCOUNT);
  const { body: invite } = await owner.call('POST', '/invites', { ttl: '7d' });
  const code = new URL(String(invite.url)).pathname;
  const guests: Seat[] = [];
  for (const email of emails) {
    const guest = new Guest(tolva, email);
    await guest.call('POST', '/api/bots/activate-code', { code, claim_id: `claim ${email}` });
    guests.push(new Seat(id, guest, guest.headers, guest.accountId));
  }
  return { owner, guests, code };
}

/** Brings bots of the owner into the room, as many as there are names. */
export async function bringBots(tolva: TestEngine, seat: Seat, names: string[]) {
  const ids: string[] = [];
  for (const name of names) {
    const { body } = await tolva.call('POST', '/api/bots', { name });
    const id = String(body.id);
    const answer = await seat.call('POST', '/participants', { kind: 'bot', id, payer: 'room' });
    if (answer.status !== 200) throw new Error(JSON.stringify(answer.body));
    ids.push(id);
  }
  return ids;
}

/** Answers what the last message asks, and tells with which status the engine takes it. */
export async function answerWish(seat: Seat, decision: 'approved' | 'declined'): Promise<number> {
  const asked = (await seat.quiet()).messages.findLast((message) => message.decision);
  const body = { approvalId: asked?.decision?.approvalId, decision };
  return (await seat.call('POST', `/turns/${asked?.turnId}/c9`, body)).status;
}
