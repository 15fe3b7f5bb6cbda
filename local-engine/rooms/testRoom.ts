/*
 * Drives a room over its HTTP API for tests. `openRoom` creates the room, lets the owner make an
 * invite and has one guest per email redeem it, which yields a client for each person. Those
 * clients then read, send and wait, while `addBots` and `answerRequest` build on them for bots and
 * approvals. A client counts its own messages, so one client per person should be kept for the
 * whole test.
 */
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

/** Uses a room through the API as one of its members. */
export class RoomClient {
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

  async readAll(): Promise<SeenMessage[]> {
    const all: SeenMessage[] = [];
    // Pages backwards: each page goes in front, so `all[0]` marks where the next one ends. If its
    // seqNo is 41, the next request asks for `?before=41`. Only an empty page ends the loop.
    for (let before = ''; ; before = `?before=${Math.ceil(all[0]?.seqNo ?? 0)}`) {
      const path = `/messages${before}`;
      const { messages } = (await this.call<{ messages: SeenMessage[] }>('GET', path)).body;
      if (messages.length === 0) return all;
      all.unshift(...messages);
    }
  }

  /**
   * The default key is made anew at each call. To repeat a message rather than send another, pass
   * the key of the first attempt.
   */
  send(text: string, mentions: string[] = [], clientMessageId = this.nextKey()) {
    return this.call('POST', '/messages', { text, mentions, clientMessageId });
  }

  nextKey(): string {
    // Counted up before use, so a client with the id `ada` gives out `ada 1`, then `ada 2`.
    this.sent += 1;
    return `${this.id} ${this.sent}`;
  }

  async waitUntilIdle(): Promise<SeenRoom> {
    for (;;) {
      const room = await this.read();
      // A message without a turn has no state; the default '' makes it count as not busy.
      const isBusy = (state = '') => ['queued', 'working'].includes(state);
      const isQuiet = room.messages.every(({ turnState }) => !isBusy(turnState));
      // Both must be quiet, as the active turn is reported apart from the messages.
      if (isQuiet && !isBusy(room.activeTurn?.state)) return room;
      await wait(20);
    }
  }
}

/** Creates a room of the engine's owner and adds further people by its invite link. */
export async function openRoom(tolva: TestEngine, emails: string[], settings: Json = {}) {
  const body = { title: 'Launch', trustTier: 'team_office', kind: 'project_group', ...settings };
  const { body: created } = await tolva.call<{ room: SeenRoom }>('POST', '/api/rooms', body);
  const { id } = created.room;
  const owner = new RoomClient(id, tolva, {}, LOOPBACK_ACCOUNT);
  const { body: invite } = await owner.call('POST', '/invites', { ttl: '7d' });
  // The code is the path of the invite's URL, with its leading slash but without host or query.
  const code = new URL(String(invite.url)).pathname;
  const guests: RoomClient[] = [];
  // One after the other, so the guests stand in the order of `emails`.
  for (const email of emails) {
    const guest = new Guest(tolva, email);
    await guest.call('POST', '/api/bots/activate-code', { code, claim_id: `claim ${email}` });
    guests.push(new RoomClient(id, guest, guest.headers, guest.accountId));
  }
  return { owner, guests, code };
}

export async function addBots(tolva: TestEngine, client: RoomClient, names: string[]) {
  const ids: string[] = [];
  for (const name of names) {
    const { body } = await tolva.call('POST', '/api/bots', { name });
    const id = String(body.id);
    const answer = await client.call('POST', '/participants', { kind: 'bot', id, payer: 'room' });
    // Stops here with the engine's answer, rather than letting a test fail later for want of the
    // bot.
    if (answer.status !== 200) throw new Error(JSON.stringify(answer.body));
    ids.push(id);
  }
  return ids;
}

export async function answerRequest(
  client: RoomClient,
  decision: 'approved' | 'declined',
): Promise<number> {
  // Waits first, so that a request raised by a running turn is there to be found. The latest one
  // is answered, and the status is returned unchecked for the test to judge.
  const pending = (await client.waitUntilIdle()).messages.findLast((message) => message.decision);
  const body = { approvalId: pending?.decision?.approvalId, decision };
  return (await client.call('POST', `/turns/${pending?.turnId}/c9`, body)).status;
}
