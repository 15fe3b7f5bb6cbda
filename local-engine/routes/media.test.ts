/*
 * Tests speech and image generation through the API of a test engine, with a local server in the
 * place of the providers. Both are started anew for each test. A test sets `answer` to decide what
 * the provider replies, changes the settings through the API, and then checks the answer of the
 * engine and often also the requests that `maker` has recorded.
 */
import { chmodSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type RecordedRequest, TestServer } from '../integrations/models/testServer';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let maker: TestServer;
/**
 * A string or an object is the content of the reply, and a number is its HTTP status.
 */
let answer: (asked: RecordedRequest) => string | object | number | undefined;

beforeEach(async () => {
  answer = () => undefined;
  // The arrow function looks up `answer` at each request, so a test can replace it while the
  // server runs. Passing `answer` itself would fix the first one.
  maker = await TestServer.start((asked) => answer(asked));
  tolva = await TestEngine.start({ testProviderUrl: maker.url });
});
afterEach(async () => {
  // Undone here and not in the test, so that the changed `PATH` does not outlive a test that
  // fails.
  vi.unstubAllEnvs();
  await Promise.all([tolva.remove(), maker.stop()]);
});

const change = (fields: object) => tolva.call('PATCH', '/api/config', fields);
const speak = (text: string) => tolva.call<string>('POST', '/api/tts/speak', { text });
const voices = async () => (await tolva.call('GET', '/api/tts/voices')).body;

const sound = 'ID3 sound';
/**
 * Four bytes are two samples of 16 bits, which fits the type `audio/L16` below.
 */
const samples = Buffer.from([1, 0, 2, 0]).toString('base64');
const spokenByGemini = {
  candidates: [
    { content: { parts: [{ inlineData: { mimeType: 'audio/L16;rate=8000', data: samples } }] } },
  ],
};

/** The requests follow the public API documentation of each service. */
test.each([
  {
    provider: 'openai',
    config: { openai: { key: 'k-1234567' } },
    asks: { path: '/audio/speech', headers: { authorization: 'Bearer k-1234567' } },
    body: { model: 'gpt-4o-mini-tts', voice: 'marin', input: 'Hello there' },
    listed: { id: 'marin', name: 'marin' },
  },
  {
    provider: 'elevenlabs',
    config: { tts: { key: 'k-1234567' } },
    lists: { voices: [{ voice_id: 'a/1', name: 'Ann' }] },
    asks: { path: '/text-to-speech/a%2F1', headers: { 'xi-api-key': 'k-1234567' } },
    body: { text: 'Hello there' },
    listed: { id: 'a/1', name: 'Ann' },
  },
  {
    provider: 'fish',
    config: {
      tts: { fishKey: 'k-1234567', fishModel: 's3-pro-free', fishSynthesis: { speed: 1.5 } },
    },
    lists: { items: [{ _id: 'f1', title: 'Finn' }] },
    asks: { path: '/v1/tts', headers: { authorization: 'Bearer k-1234567', model: 's3-pro-free' } },
    body: { text: 'Hello there', prosody: { speed: 1.5 } },
    listed: { id: 'f1', name: 'Finn' },
  },
  {
    provider: 'cartesia',
    config: { tts: { cartesiaKey: 'k-1234567', cartesiaLanguage: 'pt-BR' } },
    lists: { data: [{ id: 'c1', name: 'Cora' }] },
    asks: { path: '/tts/bytes', headers: { authorization: 'Bearer k-1234567' } },
    body: { model_id: 'sonic-3', voice: { mode: 'id', id: 'c1' }, language: 'pt' },
    listed: { id: 'c1', name: 'Cora' },
  },
])(
  'text-to-speech with $provider uses its API key',
  async ({ provider, config, lists, asks, body, listed }) => {
    // Only a request for speech has fields in its body; the others ask for the voices. OpenAI has
    // no `lists` in the table, so its expected voice cannot come from this reply.
    answer = ({ body: sent }) => (Object.keys(sent).length > 0 ? sound : lists);
    await change({ tts: { provider } });
    // The provider is chosen but has no key yet, which shows that the settings of the next step
    // make the difference.
    expect((await speak('Hello')).status).toBe(400);
    const saved = await change(config);
    expect(saved.body.tts).toMatchObject({ ready: true, configured: true });
    // The key must not come back to the client in the saved settings.
    expect(JSON.stringify(saved.body)).not.toContain('k-1234567');
    expect((await speak('**Hello** there')).body).toBe(sound);
    // The Markdown stars are gone from the text that the provider receives. No voice was
    // configured, so the listed one is used: `a/1` appears in the path as `a%2F1`. For Cartesia,
    // `pt-BR` is shortened to `pt`.
    expect(maker.requests.at(-1)).toMatchObject({ ...asks, body });
    expect((await voices()).voices).toContainEqual(listed);
  },
);

test('converts the raw audio samples of Gemini to a WAV file', async () => {
  answer = () => spokenByGemini;
  await change({ tts: { provider: 'gemini', geminiKey: 'k-1234567' } });
  const spoken = await speak('Hello');
  expect(spoken.headers.get('content-type')).toBe('audio/wav');
  // The four characters after `RIFF` are a binary length. The flag `s` lets the dots match a line
  // break among them too.
  expect(spoken.body).toMatch(/^RIFF.{4}WAVEfmt /s);
});

test('a custom speech server needs no API key and receives none of another provider', async () => {
  // Other paths get 404, so the sound arrives only if the engine adds `/v1/audio/speech` to the
  // base address.
  const own = await TestServer.start(({ path }) => (path === '/v1/audio/speech' ? sound : 404));
  const tts = { provider: 'chatterbox', baseUrl: own.url };
  // The OpenAI key is saved on purpose, so that the search for it in the recorded requests below
  // means something.
  await change({ openai: { key: 'k-1234567' }, tts });
  expect((await speak('Hello')).body).toBe(sound);
  // This server answers the request for voices with 404 at most, which must lead to an empty list
  // and not to an error.
  expect(await voices()).toEqual({ voices: [] });
  expect(JSON.stringify(own.requests)).not.toContain('k-1234567');
  await own.stop();
  expect(await speak('Hello')).toMatchObject({ status: 400, body: { code: 'server_unreachable' } });

  answer = () => 401;
  // The base address still points to the stopped server. `key_refused` instead of
  // `server_unreachable` therefore shows that OpenAI is not called there.
  await change({ tts: { ...tts, provider: 'openai' } });
  expect(await speak('Hello')).toMatchObject({ status: 400, body: { code: 'key_refused' } });
});

test('reads text aloud with the system voice if the computer has one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-path-'));
  // With an empty folder as the whole `PATH`, a speech program installed on the computer cannot
  // influence the test.
  vi.stubEnv('PATH', folder);
  expect((await change({})).body.tts).toMatchObject({ provider: 'system', ready: false });
  expect(await speak('Hello')).toMatchObject({ body: { code: 'no_system_voice' } });

  // Stands in for the speech program. It prints a table with one voice for `--voices`; otherwise
  // it writes its last argument and its standard input to the file named after `-w`. The first
  // line needs the full path of Node because `PATH` no longer leads to it.
  const program = `#!${process.execPath}
    const args = process.argv.slice(2);
    if (args[0] === '--voices') console.log('Pty Language Age/Gender VoiceName\\n 5  ru  --/M  Russian_Two  zls/ru');
    else require('fs').writeFileSync(args[args.indexOf('-w') + 1], 'RIFF ' + args.at(-1) + require('fs').readFileSync(0));
  `;
  writeFileSync(join(folder, 'espeak-ng'), program);
  chmodSync(join(folder, 'espeak-ng'), 0o755);
  // The program appeared after the engine had started, so the engine must notice it without a
  // restart.
  expect((await change({ tts: { voice: 'ru' } })).body.tts).toMatchObject({ ready: true });
  expect((await voices()).voices).toEqual([{ id: 'ru', name: 'Russian Two' }]);
  // `-vru` is the last argument and the text comes from standard input. `$(id)` arrives unchanged,
  // so no shell has expanded it.
  expect((await speak('Hello $(id)')).body).toBe('RIFF -vruHello $(id)');
});

/**
 * `latin1` keeps `\x89`, the first byte of a PNG file, as one byte; UTF-8 would turn it into two.
 */
const png = Buffer.from('\x89PNG picture', 'latin1').toString('base64');

test('lists the connected image models and generates a test image', async () => {
  const list = async () => (await tolva.call('GET', '/api/media/models')).body;
  const check = async () => (await tolva.call('POST', '/api/images/test', {})).body;
  expect(await list()).toEqual({ images: [], videos: [] });
  expect(await check()).toMatchObject({ ok: false, error: 'No image model is connected.' });

  answer = ({ path }) => {
    if (path !== '/models') return { data: [{ b64_json: png }] };
    return {
      data: [{ id: 'gpt-5' }, { id: 'gpt-image-1', created: 1 }, { id: 'gpt-image-2', created: 2 }],
    };
  };
  await change({ imageGen: { key: 'image-123456' }, openai: { key: 'general-123456' } });
  // `gpt-5` is left out because it is no image model, and the model with the higher `created`
  // comes first.
  expect((await list()).images).toMatchObject([{ model: 'gpt-image-2' }, { model: 'gpt-image-1' }]);
  expect(await check()).toEqual({ ok: true });
  // The key for images wins over the general one, and the test picture uses the first model of the
  // list in low quality.
  expect(maker.requests.at(-1)).toMatchObject({
    headers: { authorization: 'Bearer image-123456' },
    body: { model: 'gpt-image-2', quality: 'low' },
  });
});

test('a provider that rejects its API key does not hide the image models of another', async () => {
  // Only requests to Gemini carry this header, so one server can play both the refusing and the
  // working provider.
  answer = ({ headers }) => (headers['x-goog-api-key'] ? 403 : { data: [{ id: 'gpt-image-2' }] });
  await change({ imageGen: { geminiKey: 'wrong-123456' } });
  // As long as the refusing provider is the only one, its error is reported. It gives way once
  // another provider has models to show.
  expect((await tolva.call('GET', '/api/media/models')).status).toBe(400);
  await change({ imageGen: { key: 'image-123456' } });
  const { body } = await tolva.call('GET', '/api/media/models');
  expect(body).toMatchObject({ images: [{ model: 'gpt-image-2' }], videos: [] });
});

test('the API key of a custom image server is deleted when the server changes', async () => {
  const own = await TestServer.start(() => ({ data: [{ b64_json: png }] }));
  const move = (fields: object) => tolva.call('PUT', '/api/config', { imageGen: fields });
  const customModel = 'flux';
  await move({ customUrl: `${own.url}/v1`, customModel, customApiKey: 'own-123456' });
  await tolva.call('POST', '/api/images/test', {});
  expect(own.requests.at(-1)?.headers).toMatchObject({ authorization: 'Bearer own-123456' });
  // The key is not sent again in this step or the next. A new path on the same server keeps the
  // saved key, while another port counts as another server and deletes it.
  const kept = await move({ customUrl: `${own.url}/v2`, customModel });
  expect(kept.body.imageGen).toMatchObject({ customKeyConfigured: true });
  const moved = await move({ customUrl: 'http://127.0.0.1:9/v1', customModel });
  expect(moved.body.imageGen).toMatchObject({ customKeyConfigured: false });
  await own.stop();
});
