import { describe, expect, it, vi } from 'vitest';
import { parseStreamFrame } from './parseStreamFrame';
import { normalizeRuntimeEvent } from './runtimeEvent';

const parse = (frame: unknown) => parseStreamFrame(JSON.stringify(frame));

describe('a frame', () => {
  it.each([
    ['no JSON', '{', null],
    ['no kind', '{"kind":""}', null],
    ['a whole hello', '{"kind":"hello","cursor":"","resumed":true}', 'hello'],
    ['half a hello', '{"kind":"hello","cursor":7,"resumed":true}', 'other'],
    ['a message nowhere', '{"kind":"message","message":{"id":"m","role":"user"}}', 'other'],
    ['a broken message', '{"kind":"message","threadId":"t","message":{}}', null],
    ['a bot without thread', '{"kind":"bot","bot":{"id":"b"}}', null],
    ['a deleted nothing', '{"kind":"routine.deleted"}', 'other'],
    ['news from a later engine', '{"kind":"weather"}', 'other'],
  ])('with %s', (_case, text, type) => {
    expect(parseStreamFrame(text)?.type ?? null).toBe(type);
  });

  it('tells a changed message from a new one, and the queues as sent', () => {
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

  it('asks whose thread it is only for an introduction', () => {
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

  it('takes from its item what it lacks itself', () => {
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

  it('leaves streamed pieces exactly as sent', () => {
    const pieces = ['  https://compos', 'io.dev <attached-fi', 'le name="b" />\n'];
    const deltas = pieces.map((delta) => normalizeRuntimeEvent({ ...base, delta })?.delta);
    expect(deltas).toEqual(pieces);
    expect(normalizeRuntimeEvent({ ...base, text: pieces.join('') })?.text).toContain('⟦📎 b⟧');
  });

  it('knows no status beyond its four, and no event without a thread', () => {
    expect(normalizeRuntimeEvent({ ...base, status: 'queued' })).not.toHaveProperty('status');
    expect(normalizeRuntimeEvent({ ...base, status: 'toString' })).not.toHaveProperty('status');
    expect(normalizeRuntimeEvent({ ...base, threadId: '' })).toBeNull();
  });
});
