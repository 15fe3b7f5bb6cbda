/*
 * Turns sample frames and runtime events into normalized records and compares the results. Frames
 * enter as JSON text, through a helper where a test starts from an object, so they take the same
 * path as text from the stream. The cases separate null, for data that cannot be used, from an
 * "other" frame, and the runtime cases call the normalizer directly with objects.
 */
import { describe, expect, it, vi } from 'vitest';
import { normalizeRuntimeEvent, parseStreamFrame } from './parseStreamFrame';

const parse = (frame: unknown) => parseStreamFrame(JSON.stringify(frame));

describe('parsing a frame', () => {
  // The line between null and "other" runs through the frame itself: a missing or wrong field
  // beside a known kind gives "other", while a nested record that its own normalizer rejects gives
  // null. The message without a thread ID is "other" because the thread is checked before the
  // message is read.
  it.each([
    ['invalid JSON', '{', null],
    ['an empty kind', '{"kind":""}', null],
    ['a complete hello', '{"kind":"hello","cursor":"","resumed":true}', 'hello'],
    ['an incomplete hello', '{"kind":"hello","cursor":7,"resumed":true}', 'other'],
    [
      'a message without a thread ID',
      '{"kind":"message","message":{"id":"m","role":"user"}}',
      'other',
    ],
    ['an invalid message', '{"kind":"message","threadId":"t","message":{}}', null],
    ['a bot without a thread ID', '{"kind":"bot","bot":{"id":"b"}}', null],
    ['a deleted routine without an ID', '{"kind":"routine.deleted"}', 'other'],
    ['an unknown kind', '{"kind":"weather"}', 'other'],
  ])('returns the right type for %s', (_case, text, type) => {
    expect(parseStreamFrame(text)?.type ?? null).toBe(type);
  });

  it('marks a changed message as a patch, and returns the queues unchanged', () => {
    const message = { id: 'm', role: 'bot', text: 'Hi' };
    expect(parse({ kind: 'message.patch', threadId: 't', message })).toMatchObject({
      type: 'message',
      threadId: 't',
      patch: true,
      reread: false,
      message: { id: 'm' },
    });
    expect(parse({ kind: 'message.patch', threadId: 't', message, reread: true })).toMatchObject({
      reread: true,
    });
    const queues = { t: [{ queueId: 'q', text: 'a' }] };
    expect(parse({ kind: 'bot.queued', queues })).toEqual({ type: 'queued', queues });
  });

  it('checks for the default thread only for an introduction message', () => {
    // Answering false keeps the introduction's own text, so the second frame still reads "Hello
    // there". JSON.stringify drops an undefined helperIntro, so the first frame does not have the
    // field at all.
    const isDefaultThread = vi.fn(() => false);
    const frame = (helperIntro?: true) =>
      JSON.stringify({
        kind: 'message',
        threadId: 't',
        message: { id: 'm', role: 'bot', text: 'Hello there', helperIntro },
      });
    parseStreamFrame(frame(), isDefaultThread);
    expect(isDefaultThread).not.toHaveBeenCalled();
    expect(parseStreamFrame(frame(true), isDefaultThread)).toMatchObject({
      message: { text: 'Hello there' },
    });
    expect(isDefaultThread).toHaveBeenCalledWith('t');
  });
});

describe('a runtime event', () => {
  const base = { eventId: 'e', type: 'item.started', threadId: 't', at: 5 };

  it('fills its missing fields from its item', () => {
    // The item has no start time, so startedAt falls back to the event's `at`, which is 5. The
    // name becomes the title and the error becomes the detail.
    const item = { id: 'i', type: 'tool_call', name: 'Search', error: 'Nope', endedAt: 9 };
    expect(normalizeRuntimeEvent({ ...base, status: 'in_progress', item })).toEqual({
      eventId: 'e',
      type: 'item.started',
      threadId: 't',
      itemId: 'i',
      itemType: 'tool_call',
      title: 'Search',
      detail: 'Nope',
      status: 'running',
      startedAt: 5,
      endedAt: 9,
    });
  });

  it('keeps streamed text deltas unchanged', () => {
    // The cuts fall inside a URL and inside a tag, and the outer spaces and the line break count
    // too. Only the joined text holds a whole tag that can be replaced.
    const pieces = ['  https://compos', 'io.dev <attached-fi', 'le name="b" />\n'];
    const deltas = pieces.map((delta) => normalizeRuntimeEvent({ ...base, delta })?.delta);
    expect(deltas).toEqual(pieces);
    expect(normalizeRuntimeEvent({ ...base, text: pieces.join('') })?.text).toContain('⟦📎 b⟧');
  });

  it('drops an unknown status, and is dropped without a thread', () => {
    expect(normalizeRuntimeEvent({ ...base, status: 'queued' })).not.toHaveProperty('status');
    // Every object literal inherits toString, so a plain lookup in the status table would find a
    // function here.
    expect(normalizeRuntimeEvent({ ...base, status: 'toString' })).not.toHaveProperty('status');
    expect(normalizeRuntimeEvent({ ...base, threadId: '' })).toBeNull();
  });
});
