/*
 * Runs streamDemoTurn against a replaced global fetch and compares the complete list of reported
 * events. The streams are built from byte pieces, so that the tests control where the data is
 * split and whether the connection breaks.
 */
import { expect, it, vi } from 'vitest';
import { type DemoEvent, streamDemoTurn } from './demoStream';

/**
 * Takes a function because a response body can be read only once, so each request needs a new
 * Response.
 */
const answerWith = (response: () => Response) => vi.stubGlobal('fetch', async () => response());

const streamOf = (pieces: Uint8Array[], isCut = false) =>
  new ReadableStream<Uint8Array>({
    // Fails only when the next piece is requested. An error raised earlier would discard the
    // pieces that are still queued.
    pull(controller) {
      const piece = pieces.shift();
      if (piece) controller.enqueue(piece);
      else if (isCut) controller.error(new TypeError('cut'));
      else controller.close();
    },
  });

async function collectEvents(): Promise<DemoEvent[]> {
  const events: DemoEvent[] = [];
  const question = { demoId: 'd', requestId: 'r', message: 'Hi' };
  await streamDemoTurn(question, (event) => events.push(event), new AbortController().signal);
  return events;
}

it('reads the answer stream correctly when it is split at any byte', async () => {
  const bytes = new TextEncoder().encode(
    [
      'event: status\r\ndata: {"phase":"Читаю"}\r\n\r\n',
      'event: delta\r\ndata: {"text":"Два \r\ndata: варианта"}\r\n\r\n',
      'event: delta\ndata: no json\n\n',
      'data: {"text":"without a name"}\n\n',
      'event: card\ndata: {"title":"Next","buttons":[{"label":"Go"},{}]}\n\n',
      'event: done\ndata: {"turns_left":-2,"max_turns":3}',
    ].join(''),
  );
  // Five blocks with a name or data yield nothing or one event each: invalid JSON and a missing
  // name are skipped. The space after "Два" is lost because data lines are trimmed before they are
  // joined, the button without a label is dropped, and -2 turns become 0.
  const expected = [
    { type: 'status', phase: 'Читаю' },
    { type: 'delta', text: 'Дваварианта' },
    { type: 'card', card: { title: 'Next', buttons: ['Go'] } },
    { type: 'done', left: 0, maxMessages: 3 },
  ];
  // The cuts also fall inside the two-byte Cyrillic letters and between \r and \n, where decoding
  // each piece on its own would fail.
  for (let cut = 1; cut < bytes.length; cut += 1) {
    answerWith(() => new Response(streamOf([bytes.slice(0, cut), bytes.slice(cut)])));
    expect(await collectEvents(), `cut at ${cut}`).toEqual(expected);
  }
});

// A code in the body wins. Without a readable one, the status decides.
it.each([
  [429, '', 'ERR_DEMO_TURNS_EXCEEDED'],
  [429, '{"code":"ERR_DEMO_DAILY_CAP"}', 'ERR_DEMO_DAILY_CAP'],
  [502, '<html>', 'ERR_UPSTREAM_UNAVAILABLE'],
])('maps the response %i "%s" to the error %s', async (status, body, code) => {
  answerWith(() => new Response(body, { status }));
  expect(await collectEvents()).toEqual([{ type: 'error', code }]);
});

it('keeps the text received before the connection broke', async () => {
  const start = new TextEncoder().encode('event: delta\ndata: {"text":"So"}\n\n');
  answerWith(() => new Response(streamOf([start], true)));
  expect(await collectEvents()).toEqual([
    { type: 'delta', text: 'So' },
    { type: 'error', code: 'ERR_UPSTREAM_UNAVAILABLE' },
  ]);
});
