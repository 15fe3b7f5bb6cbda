/*
 * Holds a page of a room open for a test, through the test engine's own fetch. From construction
 * on, a loop reads the event stream, and whenever the stream ends or fails it connects again with
 * the id of the last handled event. Events are logged in order, while messages are kept by id, so
 * a newer state replaces the older one. Closing the page or a 404 stops the loop. A test should
 * await `close`, which returns only when the loop has ended.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { TestEngine } from '../testEngine';
import type { RoomClient, SeenMessage } from './testRoom';

interface RoomEvent {
  name: string;
  data: Record<string, unknown>;
}

function parseEvent(lines: string): RoomEvent {
  const [, name = ''] = /^event: (.*)$/m.exec(lines) ?? [];
  // An event without data reads as an empty object, so parsing does not fail on it.
  const [, data = '{}'] = /^data: (.*)$/m.exec(lines) ?? [];
  return { name, data: JSON.parse(data) };
}

/**
 * An open page of a room on an unreliable connection. It reconnects by itself and continues after
 * the last event.
 */
export class RoomPage {
  readonly messages = new Map<string, SeenMessage>();
  readonly events: RoomEvent[] = [];
  /** The status with which the engine refused the page. After that it no longer reconnects. */
  refusedStatus: number | null = null;
  private lastId: string | undefined;
  private connection = new AbortController();
  private isClosed = false;
  private readonly done: Promise<void>;

  constructor(
    private readonly tolva: TestEngine,
    private readonly client: RoomClient,
  ) {
    this.done = this.keepConnected();
  }

  disconnect(): void {
    this.connection.abort();
  }

  async close(): Promise<void> {
    this.isClosed = true;
    this.disconnect();
    await this.done;
  }

  /**
   * Sends a message again until the engine confirms it. With `losesResponse` the first response
   * is ignored.
   */
  async send(text: string, mentions: string[], losesResponse = false): Promise<void> {
    const key = this.client.nextKey();
    // The message may well have been stored by now. The loop below sends it again under the same
    // key, as a page does that never saw the answer.
    if (losesResponse) await this.client.send(text, mentions, key);
    // A failed request becomes null and so counts as unconfirmed. There is no limit on attempts: a
    // lasting refusal keeps this running.
    while ((await this.client.send(text, mentions, key).catch(() => null))?.status !== 200) {
      await wait(5);
    }
  }

  list(): SeenMessage[] {
    return [...this.messages.values()].toSorted((one, other) => one.seqNo - other.seqNo);
  }

  async waitUntil(condition: () => boolean): Promise<void> {
    while (!condition()) await wait(5);
  }

  private async keepConnected(): Promise<void> {
    while (!this.isClosed && this.refusedStatus === null) {
      // An aborted controller stays aborted, so each connection needs a new one.
      this.connection = new AbortController();
      await this.readStream().catch(() => {});
      await wait(5);
    }
  }

  private async readStream(): Promise<void> {
    const headers: Record<string, string> = { ...this.client.headers };
    if (this.lastId !== undefined) headers['last-event-id'] = this.lastId;
    const { signal } = this.connection;
    const path = `/api/rooms/${this.client.roomId}/events`;
    const answer = await this.tolva.fetch(path, { headers, signal });
    if (!answer.ok || !answer.body) {
      // Only a 404 is final. After another error status the loop tries again.
      if (answer.status === 404) this.refusedStatus = answer.status;
      return;
    }
    const decoder = new TextDecoder();
    let text = '';
    for await (const piece of answer.body) {
      const events = (text + decoder.decode(piece, { stream: true })).split('\n\n');
      // The last part has no blank line after it yet, so it is held back. If the text ends with
      // one, this part is ''.
      text = events.pop() ?? '';
      for (const lines of events) await this.handleEvent(lines);
    }
  }

  private async handleEvent(lines: string): Promise<void> {
    if (/^data: /m.test(lines)) {
      const event = parseEvent(lines);
      this.events.push(event);
      // An unnamed event carries no message, so the room is read whole. The await keeps later
      // events from being handled before that state is stored.
      if (event.name === '') await this.refresh();
      if (event.name === 'room.message') this.store(event.data.message as SeenMessage);
    }
    const [, id] = /^id: (.*)$/m.exec(lines) ?? [];
    if (id) this.lastId = id;
  }

  private async refresh(): Promise<void> {
    for (const message of (await this.client.read()).messages) this.store(message);
  }

  private store(message: SeenMessage): void {
    this.messages.set(message.id, message);
  }
}
