/*
 * Keeps a room's event stream open for a test and records what arrives on it. The constructor
 * starts a loop that connects, cuts the stream into events and hands them on one by one; each
 * event may update the messages and the id from which the next connection goes on. The loop ends
 * once the page is closed or a 404 has set `refusedBy`. Until then a lost line just leads to the
 * next round.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Seat, SeenMessage } from './testRoom';

interface Told {
  name: string;
  data: Record<string, unknown>;
}

function readEvent(lines: string): Told {
  // With the m flag the fields are found on whichever line they stand. An event without a name
  // gets '', which `take` relies on.
  const [, name = ''] = /^event: (.*)$/m.exec(lines) ?? [];
  const [, data = '{}'] = /^data: (.*)$/m.exec(lines) ?? [];
  return { name, data: JSON.parse(data) };
}

/** An open page of a room on a bad line: it comes back by itself and goes on where it was. */
export class RoomPage {
  readonly messages = new Map<string, SeenMessage>();
  readonly told: Told[] = [];
  /** Why the page comes back no more. */
  refusedBy: number | null = null;
  private lastId: string | undefined;
  private line = new AbortController();
  private isClosed = false;
  private readonly over: Promise<void>;

  constructor(
    private readonly url: string,
    private readonly seat: Seat,
  ) {
    this.over = this.listen();
  }

  /** Loses the line, as a network does. */
  cut(): void {
    this.line.abort();
  }

  async close(): Promise<void> {
    // The flag ends the loop; the cut only frees it from a stream that would otherwise stay open.
    this.isClosed = true;
    this.cut();
    await this.over;
  }

  /** Sends a message until the engine has confirmed it. */
  async say(text: string, mentions: string[], loses = false): Promise<void> {
    // Every attempt carries the same key, so a repeat can be recognised as the same message.
    const key = this.seat.nextKey();
    if (loses) await this.seat.say(text, mentions, key);
    while ((await this.seat.say(text, mentions, key).catch(() => null))?.status !== 200) {
      await wait(5);
    }
  }

  list(): SeenMessage[] {
    return [...this.messages.values()].toSorted((one, other) => one.seqNo - other.seqNo);
  }

  async until(holds: () => boolean): Promise<void> {
    while (!holds()) await wait(5);
  }

  private async listen(): Promise<void> {
    while (!this.isClosed && this.refusedBy === null) {
      this.line = new AbortController();
      await this.hear().catch(() => {});
      await wait(5);
    }
  }

  private async hear(): Promise<void> {
    const headers: Record<string, string> = { ...this.seat.headers };
    if (this.lastId !== undefined) headers['last-event-id'] = this.lastId;
    const { signal } = this.line;
    const path = `${this.url}/api/rooms/${this.seat.roomId}/events`;
    const answer = await fetch(path, { headers, signal });
    if (!answer.ok || !answer.body) {
      if (answer.status === 404) this.refusedBy = answer.status;
      return;
    }
    const decoder = new TextDecoder();
    let text = '';
    for await (const piece of answer.body) {
      // A piece may end in the middle of an event or a character. From "a\n\nb", a is taken now
      // and b waits for the next piece.
      const events = (text + decoder.decode(piece, { stream: true })).split('\n\n');
      text = events.pop() ?? '';
      for (const lines of events) await this.take(lines);
    }
  }

  private async take(lines: string): Promise<void> {
    if (/^data: /m.test(lines)) {
      const event = readEvent(lines);
      this.told.push(event);
      if (event.name === '') await this.refresh();
      if (event.name === 'room.message') this.keep(event.data.message as SeenMessage);
    }
    // Noted only after the event is handled: if `refresh` fails, the next connection still asks
    // from the event before.
    const [, id] = /^id: (.*)$/m.exec(lines) ?? [];
    if (id) this.lastId = id;
  }

  private async refresh(): Promise<void> {
    for (const message of (await this.seat.read()).messages) this.keep(message);
  }

  private keep(message: SeenMessage): void {
    this.messages.set(message.id, message);
  }
}
