/*
 * Tests the calls behind cards, reactions, suggested replies and data export, as well as the
 * helpers `callFeatureApi` and `offlineAsFailure`. A real `EngineClient` runs against `stubFetch`,
 * which supplies the responses and returns the list of requests sent. The tests compare that list
 * with the expected paths and bodies, and the results with the normalized values. Offline mode is
 * state shared by the whole module, so it is reset after each test.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { setOfflineMode } from '../client/requestCore';
import { stubFetch } from '../client/testing/stubFetch';
import { exportBotData } from './botData';
import { callFeatureApi, offlineAsFailure } from './callFeatureApi';
import {
  allowAlways,
  getSecretCardChoices,
  isUndoableCard,
  respondToRequest,
  secretCardAct,
  secretCardBody,
  undoCardChange,
} from './cards';
import { toggleReaction } from './reactions';
import { pickSuggestedReplies, suggestReply } from './suggestedReplies';

const api = new EngineClient();
const thumb = '\u{1F44D}';

// Without this, the test that switches offline mode on would make requests in later tests reject.
afterEach(() => setOfflineMode(false));

describe('answering a request', () => {
  // Each pair holds the answer given and the body expected without its `requestId`. A message is
  // dropped for 'allow', sent for 'deny' if there is one, and always sent for 'answer', even if
  // empty. `always` survives only as true together with 'allow'.
  it.each([
    [{ behavior: 'deny' }, { behavior: 'deny' }],
    [
      { behavior: 'deny', message: 'No' },
      { behavior: 'deny', message: 'No' },
    ],
    [{ behavior: 'answer' }, { behavior: 'answer', message: '' }],
    [{ behavior: 'allow', message: 'Go', always: false }, { behavior: 'allow' }],
    [
      { behavior: 'allow', always: true },
      { behavior: 'allow', always: true },
    ],
    [{ behavior: 'deny', always: true }, { behavior: 'deny' }],
  ] as const)('sends %j as %j', async (response, body) => {
    const sent = stubFetch({ body: { outcome: 'unavailable' } });
    const result = await respondToRequest(api, 't', { requestId: 'r', ...response });
    expect(result).toEqual({ ok: true, value: { outcome: 'unavailable' } });
    expect(sent[0]?.body).toEqual({ requestId: 'r', ...body });
  });

  // The two calls overlap, so they share one request. Once it has finished, the same answer goes
  // out again: requests are merged while in flight, not remembered.
  it('sends one request for a double tap, and another one for a later answer', async () => {
    const sent = stubFetch({});
    const yes = { requestId: 'r', behavior: 'allow' } as const;
    await Promise.all([respondToRequest(api, 't', yes), respondToRequest(api, 't', yes)]);
    expect(sent).toHaveLength(1);
    await respondToRequest(api, 't', yes);
    expect(sent).toHaveLength(2);
  });

  it('always allows an action, in one thread or in all', async () => {
    const sent = stubFetch({});
    await allowAlways(api, 'b', 'shell:ls');
    await allowAlways(api, 'b', 'shell:ls', 't');
    // `toEqual` treats an undefined property like a missing one. The first body has no `threadId`,
    // which stands for all threads.
    expect(sent.map(({ body }) => body)).toEqual([
      { allowKey: 'shell:ls' },
      { allowKey: 'shell:ls', threadId: 't' },
    ]);
  });
});

describe('a secret card', () => {
  it('lists the saved secrets and sends the chosen one', async () => {
    // The three entries cover the id rules: `itemId` replaces a missing `id`, an entry with
    // neither is dropped, and a name that is not text falls back to the id, here 'j'.
    const choices = [{ itemId: 'i', label: 'composio' }, { name: 'no id' }, { id: 'j', name: 5 }];
    const sent = stubFetch({ body: { choices } }, {});
    // The thread id contains '&' to prove that it is encoded in the query; otherwise it would end
    // the parameter early.
    const saved = await getSecretCardChoices(api, 'b', 'c', 't&1');
    expect(saved).toMatchObject({
      value: [
        { id: 'i', name: 'composio' },
        { id: 'j', name: 'j' },
      ],
    });
    // For 'use', the typed address and value must not leave the app; just the extra fields are
    // sent.
    const fields = secretCardBody('use', true, 'a@b.c', 'typed', { itemId: 'i' });
    await secretCardAct(api, 'b', 'c', 't', 'use', fields);
    expect(sent[0]?.path).toBe('/api/bots/b/secret-cards/c/saved?threadId=t%261');
    expect(sent[1]?.path).toBe('/api/bots/b/secret-cards/c/use');
    expect(sent[1]?.body).toEqual({ threadId: 't', itemId: 'i' });
    // With 'save', the address goes along only if the card has an address field.
    expect(secretCardBody('save', true, 'a@b.c', 'v')).toEqual({ address: 'a@b.c', value: 'v' });
    expect(secretCardBody('save', false, 'a@b.c', 'v')).toEqual({ value: 'v' });
  });
});

describe('a change made by the bot', () => {
  it('can be undone only if it was applied and not undone yet', async () => {
    const card = {
      title: '',
      subtitle: '',
      options: [],
      autoApplied: true,
      requestId: 'r',
    } as const;
    // The variants break one condition each: the second is already undone, and the third has no
    // request id to send.
    const cards = [card, { ...card, undone: true } as const, { ...card, requestId: undefined }];
    expect(cards.map((each) => isUndoableCard({ ...each, options: [] }))).toEqual([
      true,
      false,
      false,
    ]);
    // The error is an object, not text, so `callFeatureApi` ignores its message and reports 'HTTP
    // 409'.
    const sent = stubFetch({ status: 409, body: { error: { message: 'Gone' } } });
    expect(await undoCardChange(api, 't', 'r')).toMatchObject({ status: 409, error: 'HTTP 409' });
    expect(sent[0]).toMatchObject({ path: '/api/threads/t/undo', body: { requestId: 'r' } });
  });
});

describe('reactions and suggestions', () => {
  it('rejects unsupported reactions, and sends one request for two quick toggles', async () => {
    const sent = stubFetch({ body: { message: { reactions: [{ emoji: thumb, by: 'you' }] } } });
    // The refusal has the shape of a server failure, but the empty request list proves that it is
    // decided locally.
    const refused = await toggleReaction(api, 't', 'm', '\u2764', true);
    expect(refused).toMatchObject({ ok: false, status: 400, error: 'Unsupported reaction' });
    expect(sent).toEqual([]);
    // The second toggle asks for the opposite while the first is still running. It gets the very
    // same result object, so the reaction stays on.
    const [first, reversed] = await Promise.all([
      toggleReaction(api, 't', 'm', thumb, true),
      toggleReaction(api, 't', 'm', thumb, false),
    ]);
    expect(sent).toHaveLength(1);
    expect(reversed).toBe(first);
    expect(first).toEqual({ ok: true, value: { reactions: [{ emoji: thumb, by: 'you' }] } });
  });

  it('suggests at most three different short replies', async () => {
    // 'yes' repeats ' Yes ' apart from case and spaces, the empty text and the one with 201
    // characters are dropped, and 'May \n be' is joined to 'May be'. 'Later' would be the fourth
    // reply and is cut.
    const more = ['yes', 'No', '', 'x'.repeat(201), 'May \n be', 'Later'];
    expect(pickSuggestedReplies(' Yes ', more)).toEqual(['Yes', 'No', 'May be']);
    expect(pickSuggestedReplies(null)).toEqual([]);
    // A suggestion made only of spaces counts as none: a success with the value null.
    stubFetch({ body: { text: '  ' } });
    expect(await suggestReply(api, 'b', 't', 'm')).toEqual({ ok: true, value: null });
  });
});

it('always exports data as Parquet', async () => {
  const sent = stubFetch({ body: { path: '/a  b.parquet', bytes: '5' } });
  // The cast passes a `format` that the parameter type does not list, to show that the fixed
  // 'parquet' wins over it.
  const result = await exportBotData(api, 'b', { table: 'x', format: 'csv' } as { table: string });
  expect(sent[0]?.body).toEqual({ table: 'x', format: 'parquet' });
  // The path keeps its double space, since a changed path would not find the file. Numbers sent as
  // text, like '5', are read as 0.
  expect(result).toEqual({ ok: true, value: { path: '/a  b.parquet', bytes: 0, rowCount: 0 } });
});

describe('calls of the memory, automation and folder screens', () => {
  const read = () => callFeatureApi(api, '/api/x', {}, (body) => body);

  it('use only the "error" field of a failed response as the error text', async () => {
    // An empty `error` is kept as it is, and `message` is never used. A failed fetch gives a
    // result with the error 'offline' instead of a rejection.
    for (const [answer, error] of [
      [{ status: 500, body: { error: '' } }, ''],
      [{ status: 500, body: { error: 'Full', message: 'x' } }, 'Full'],
      [{ status: 500, body: { message: 'x' } }, 'HTTP 500'],
      [new Error('cut'), 'offline'],
    ] as const) {
      stubFetch(answer);
      expect(await read()).toMatchObject({ ok: false, error });
    }
  });

  it('convert only the offline error to a failed result with offlineAsFailure', async () => {
    setOfflineMode(true);
    // Offline mode rejects, unlike the failed fetch above, which is why `offlineAsFailure` exists.
    await expect(read()).rejects.toMatchObject({ code: 'offline_mode' });
    expect(await offlineAsFailure(read())).toMatchObject({
      ok: false,
      status: 0,
      error: 'offline',
    });
    // Other errors must pass through, so that a programming error is not shown as being offline.
    await expect(offlineAsFailure(Promise.reject(new Error('bug')))).rejects.toThrow('bug');
  });
});
