// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { claimDemos, pendingDemoClaims, saveDemoClaim } from './demoClaims';
import { demoLimitInfo, nextUtcMidnight } from './demoLimits';
import { type DemoEvent, streamDemoTurn } from './demoStream';

// Demo claims live in the session storage and would otherwise carry over into the next test.
beforeEach(() => sessionStorage.clear());

/**
 * Takes a function because a response body can be read once; each fetch needs a fresh Response.
 */
const answerWith = (response: () => Response) => vi.stubGlobal('fetch', async () => response());

/**
 * Delivers one piece per pull and empties the given array on the way. After the last piece the
 * stream either closes normally or, with isCut, fails like a dropped connection.
 */
const streamOf = (pieces: Uint8Array[], isCut = false) =>
  new ReadableStream<Uint8Array>({
    pull(controller) {
      const piece = pieces.shift();
      if (piece) controller.enqueue(piece);
      else if (isCut) controller.error(new TypeError('cut'));
      else controller.close();
    },
  });

/**
 * Returns the events in the order of arrival. Failures are expected as events of type error too,
 * so the promise resolves even when the request fails.
 */
async function collectEvents(): Promise<DemoEvent[]> {
  const events: DemoEvent[] = [];
  const question = { demoId: 'd', requestId: 'r', message: 'Hi' };
  await streamDemoTurn(question, (event) => events.push(event), new AbortController().signal);
  return events;
}

// The cuts also fall inside the two-byte Cyrillic letters and between \r and \n, where decoding
// each piece on its own would go wrong.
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
  // Four events remain of six. The one without valid JSON and the one without a name are dropped,
  // as is the button without a label. The two data lines are joined without the space or a line
  // break, turns_left -2 becomes 0, and the last event counts although no blank line follows it.
  const expected = [
    { type: 'status', phase: 'Читаю' },
    { type: 'delta', text: 'Дваварианта' },
    { type: 'card', card: { title: 'Next', buttons: ['Go'] } },
    { type: 'done', left: 0, maxMessages: 3 },
  ];
  // Starts at 1 and stops before the length, so neither piece is empty.
  for (let cut = 1; cut < bytes.length; cut += 1) {
    answerWith(() => new Response(streamOf([bytes.slice(0, cut), bytes.slice(cut)])));
    expect(await collectEvents(), `cut at ${cut}`).toEqual(expected);
  }
});

// A code in the JSON body wins. Without one the status decides, and a body that is not JSON, such
// as an HTML error page, must not cause an exception.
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

/**
 * Months count from 0, so this is noon UTC on 5 May, exactly 12 hours before the next reset.
 */
const now = Date.UTC(2030, 4, 5, 12);
const minutes = (count: number) => now + count * 60_000;

// A rate limit with a short wait keeps its code, while a wait of 120 minutes is presented as the
// IP limit. HTTP_429 has no retry time, so the text counts to the next midnight UTC: 12 h 0 min
// from noon. The daily cap and the busy message do not depend on a time.
it.each([
  ['ERR_RATE_LIMITED', 429, minutes(5), 'in 5 min', 'ERR_RATE_LIMITED'],
  ['ERR_RATE_LIMITED', 429, minutes(120), 'in 2 h 0 min', 'ERR_DEMO_IP_LIMIT'],
  ['HTTP_429', 429, null, 'in 12 h 0 min', 'ERR_DEMO_IP_LIMIT'],
  ['ERR_DEMO_IP_LIMIT', 429, minutes(5), 'in 5 min', 'ERR_DEMO_IP_LIMIT'],
  ['ERR_DEMO_DAILY_CAP', 429, null, 'demo limit for this bot', 'ERR_DEMO_DAILY_CAP'],
  ['ERR_UPSTREAM_UNAVAILABLE', 503, null, 'busy', 'ERR_UPSTREAM_UNAVAILABLE'],
])(
  'explains the demo limit %s (%i) with the retry time %s',
  (code, status, retryAt, text, shown) => {
    const info = demoLimitInfo(new EngineError(code, status, code, false, retryAt), now);
    expect(info.code).toBe(shown);
    expect(info.text).toContain(text);
  },
);

// Midnight itself already belongs to the new day, so the next reset is a full 86,400,000 ms later.
it('resets the free demos at midnight UTC', () => {
  const midnight = Date.UTC(2030, 4, 6);
  expect(nextUtcMidnight(midnight - 1)).toBe(midnight);
  expect(nextUtcMidnight(midnight)).toBe(midnight + 86_400_000);
});

it('claims each demo of the tab once, skips a damaged record and keeps a failed claim', async () => {
  const claim = (id: string) => ({ demo_session_id: id, claim_token: `t-${id}`, slug: id });
  saveDemoClaim('a', claim('old'));
  // Replaces the record of the same listing, which is why "old" is missing from the claimed ids.
  saveDemoClaim('a', claim('1'));
  sessionStorage.setItem('tolva_demo_claim_broken', '{');
  saveDemoClaim('b', claim('2'));
  saveDemoClaim('c', claim('3'));
  const claimed: string[] = [];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { demo_session_id } = JSON.parse(body);
    claimed.push(demo_session_id);
    // Demo 3 fails on each attempt; the others succeed.
    return Response.json({ imported_messages: 2 }, { status: demo_session_id === '3' ? 503 : 200 });
  });
  const refreshBots = vi.fn(async () => []);
  await claimDemos({ refreshBots });
  // Sorted because the order of the claims does not matter here.
  expect(claimed.sort()).toEqual(['1', '2', '3']);
  expect(refreshBots).toHaveBeenCalledOnce();
  expect(pendingDemoClaims().map(({ listingId }) => listingId)).toEqual(['c']);
  // The first call resolved despite the failure of c, since other claims succeeded. Now c is the
  // only one left, so its error reaches the caller.
  await expect(claimDemos({ refreshBots })).rejects.toThrow('ERR_UPSTREAM_UNAVAILABLE');
});
