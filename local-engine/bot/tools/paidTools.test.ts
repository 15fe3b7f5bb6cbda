/*
 * Runs the paid tools in a real test engine against two local servers: one plays the chat model
 * from a queue of replies, the other plays the services that draw, film and speak. A test sets
 * `answer` and the configuration, queues replies, asks the bot something, and then compares the
 * stored messages, files and recorded requests. The order matters: replies must be queued before
 * the question that uses them, and an approval card has to be answered before the turn can go on
 * to its next reply.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { type RecordedRequest, TestServer } from '../../integrations/models/testServer';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { createTestPng } from '../../workspaces/files/testImage';

let tolva: TestEngine;
let model: TestModel;
let maker: TestServer;
let botId: string;
let threadId: string;
let answer: (asked: RecordedRequest) => string | object | number | undefined;

beforeEach(async () => {
  answer = () => undefined;
  // The server gets a wrapper instead of `answer` itself, so it looks the variable up at each
  // request. A test can therefore assign a new `answer` although the server is already running.
  [model, maker] = await Promise.all([TestModel.start(), TestServer.start((one) => answer(one))]);
  // Both servers have to be up first, because the engine is given the address of `maker` at its
  // start.
  tolva = await TestEngine.start({ testProviderUrl: maker.url });
  await tolva.connectModel(model);
  ({ id: botId, threadId } = await tolva.mainBot());
});
afterEach(() => Promise.all([tolva.remove(), model.stop(), maker.stop()]));

const change = (fields: object) => tolva.call('PATCH', '/api/config', fields);
const changeBot = (fields: object) => tolva.call('PATCH', `/api/bots/${botId}`, fields);
const callOf = (name: string, input: object): Reply => ({
  calls: [toolCall(name, input)],
});
const respond = (message: MessageRecord, behavior: string) =>
  tolva.call('POST', `/api/threads/${threadId}/respond`, {
    requestId: message.card?.requestId,
    behavior,
  });
const files = async () =>
  (await tolva.messages()).flatMap(({ attachments = [] }) => attachments.map(({ name }) => name));
/**
 * The doubled brackets keep a step together: flatMap removes one level, which leaves a [name, ok,
 * output] triple per tool message and nothing for other messages.
 */
const steps = async () =>
  (await tolva.messages()).flatMap(({ tool }) => (tool ? [[tool.name, tool.ok, tool.output]] : []));

const png = (await createTestPng(900)).toString('base64');
const drawn = { data: [{ b64_json: png }] };

test('a paid picture is generated only after approval, and only once', async () => {
  answer = ({ path }) => (path === '/models' ? { data: [{ id: 'gpt-image-2' }] } : drawn);
  await change({ imageGen: { key: 'image-123456', complexity: 'high' } });
  const imageCall = callOf('generate_image', { prompt: 'A red fox' });
  model.replies = [imageCall, { text: 'Then not.' }];
  let card = await tolva.ask('Draw a fox');
  expect(card.card).toMatchObject({
    title: 'Create a picture with gpt-image-2?',
    subtitle: 'A red fox',
  });
  // The denial lets the turn continue, so the model uses up its second reply, and no file may
  // exist afterwards.
  await respond(card, 'deny');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Then not.');
  expect(await files()).toEqual([]);

  model.replies = [imageCall, { text: 'Here it is.' }];
  card = await tolva.ask('Draw it after all');
  // Two clicks arrive at the same time and either may win, so the statuses are sorted before they
  // are compared. One is accepted with 200, the other gets 409.
  const approvals = await Promise.all([respond(card, 'allow'), respond(card, 'allow')]);
  expect(approvals.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Here it is.');
  expect(await files()).toEqual(['picture.png']);
  // An array in toMatchObject must also match in length, so this proves a single order across the
  // denied call and the doubly approved one. It also shows that the setting `complexity` is sent
  // as `quality`.
  const orders = maker.requests.filter(({ path }) => path === '/images/generations');
  expect(orders).toMatchObject([{ body: { prompt: 'A red fox', quality: 'high' } }]);
  // The tool result itself is mere text. The picture reaches the model in a user message after it,
  // which names the file.
  expect(model.requests.at(-1)?.messages.slice(-3)).toMatchObject([
    { role: 'tool', content: 'The user can see the picture.' },
    { role: 'assistant' },
    { role: 'user', content: expect.anything() },
  ]);
  expect(JSON.stringify(model.requests.at(-1)?.messages.at(-1))).toContain('picture.png');
});

test('a bot without an image key asks the user for one, and never sees it', async () => {
  answer = ({ path }) => (path === '/models' ? { data: [{ id: 'gpt-image-2' }] } : drawn);
  const imageCall = callOf('generate_image', { prompt: 'A red fox' });
  const request = callOf('request_credential', { key: 'openaiImageApiKey', reason: 'To draw.' });
  const act = (message: MessageRecord, action: string) =>
    tolva.call('POST', `/api/bots/${botId}/secret-cards/${message.id}/${action}`, { threadId });
  const getLastRequest = () => JSON.stringify(model.requests.at(-1)?.messages);

  // Without a key the picture call shows no approval card, so the model goes straight on to its
  // second reply, and the first thing that `ask` returns is the card for the key.
  model.replies = [imageCall, request, { text: 'Another time, then.' }];
  let card = await tolva.ask('Draw a fox');
  expect(card.secret).toMatchObject({ target: 'openaiImageApiKey', label: 'Key for OpenAI' });
  await act(card, 'dismiss');
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Another time, then.');
  expect(getLastRequest()).toContain('does not want to do this now');

  // The key is saved through the configuration while the card waits, and "provided" merely lets
  // the turn resume. The picture call that follows now finds a paid model and stops at the
  // approval card, which is why two replies are enough.
  model.replies = [request, imageCall];
  card = await tolva.ask('I have a key now');
  await change({ imageGen: { key: 'image-123456' } });
  await act(card, 'provided');
  expect((await tolva.waitUntilIdle()).at(-1)?.card?.title).toBe(
    'Create a picture with gpt-image-2?',
  );
  expect(getLastRequest()).not.toContain('image-123456');
});

test('the user’s own image server draws without approval, up to the limit per answer', async () => {
  answer = () => drawn;
  const customUrl = `${maker.url}/v1`;
  await change({ imageGen: { customUrl, customModel: 'flux', maxPerTurn: 1 } });
  const imageCall = callOf('generate_image', { prompt: 'A fox' });
  // With a limit of 1, the first call finds 0 finished pictures and runs. The second finds 1,
  // fails, and its error goes back to the model, which then gives the third reply. That `ask`
  // returns this text and no card shows that no approval was requested.
  model.replies = [imageCall, imageCall, { text: 'One must do.' }];
  expect((await tolva.ask('Draw two foxes')).text).toBe('One must do.');
  expect(await files()).toEqual(['picture.png']);
  expect(await steps()).toMatchObject([
    ['generate_image', true, 'The user can see the picture.'],
    ['generate_image', false, expect.stringContaining('at most 1')],
  ]);
});

test('a video is generated only after approval and within the daily budget', async () => {
  const file = () => ({ video: { uri: `${maker.url}/files/1:download` } });
  // Plays the whole course of a video: the list of models, the start that returns an operation,
  // the poll that reports it as done with a download address, and the film for any other path. The
  // model veo-9 comes first in the list but must not be offered, as the expected list holds
  // veo-3.1-fast alone.
  answer = ({ path }) => {
    if (path.startsWith('/models?')) {
      const supportedGenerationMethods = ['predictLongRunning'];
      const unpriced = { name: 'models/veo-9', supportedGenerationMethods };
      return { models: [unpriced, { name: 'models/veo-3.1-fast', supportedGenerationMethods }] };
    }
    if (path.endsWith(':predictLongRunning')) return { name: 'operations/7' };
    if (path !== '/operations/7') return 'film';
    return { done: true, response: { generateVideoResponse: { generatedSamples: [file()] } } };
  };
  // The budget counts from the start of the day. If midnight fell between the two videos, the
  // first cost would no longer count and the second video would be allowed.
  tolva.awayFromMidnight();
  await change({ imageGen: { geminiKey: 'gemini-123456' }, videoGen: { dailyUsd: 2 } });
  const { body } = await tolva.call('GET', '/api/media/models');
  expect(body.videos).toMatchObject([{ model: 'veo-3.1-fast', seconds: 8, usd: 1.2 }]);
  // At $1.2 a video and $2 a day, the first comes to 1.2 and passes, the second to 2.4 and is
  // refused. The card still appears the second time, because the budget is checked after the
  // approval.
  for (const text of ['Done.', 'Too dear.']) {
    model.replies = [callOf('generate_video', { prompt: 'Waves' }), { text }];
    const card = await tolva.ask('Film the sea');
    expect(card.card?.title).toBe('Create a 8-second video with veo-3.1-fast for about $1.2?');
    await respond(card, 'allow');
    expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe(text);
  }
  expect(await files()).toEqual(['video.mp4']);
  expect((await steps()).at(-1)?.[2]).toContain('beyond the $2');
});

test('answers are read aloud if that is switched on, but not for a bot without voice notes', async () => {
  answer = () => 'sound';
  await change({ openai: { key: 'k-1234567' }, tts: { provider: 'openai', everyReply: true } });
  const readVoiceNote = async (text: string) => {
    // The stream is opened before the question, so that the patch which adds the sound to the
    // finished message cannot be missed.
    const stream = await tolva.stream();
    model.replies = [{ text }];
    const { id } = await tolva.ask('Say something');
    const patch = await stream.next(
      (one) => one.kind === 'message.patch' && one.message?.id === id,
    );
    stream.close();
    return patch.message?.attachments;
  };
  expect(await readVoiceNote('**Good** morning')).toMatchObject([{ name: 'voice-note.mp3' }]);
  // The Markdown asterisks are gone from the text that is sent to be spoken.
  expect(maker.requests.at(-1)?.body.input).toBe('Good morning');

  await changeBot({ voiceNotes: false });
  model.replies = [callOf('generate_speech', { text: 'Hi' }), { text: 'I may not.' }];
  await tolva.ask('Send me a voice note');
  // The explicit tool call fails for this bot, and the list of files still holds just the earlier
  // voice note although `everyReply` stays on.
  expect((await steps()).at(-1)).toMatchObject(['generate_speech', false, expect.anything()]);
  expect(await files()).toEqual(['voice-note.mp3']);
});
