/*
 * Tests speech recognition from the page's request to the request that a speech service receives.
 * A local server stands in for the services and records what it is asked, and each test can
 * replace its reply through `answer`. The cases cover the choice of service, the form fields, the
 * mapping of errors and cancellation.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RecordedRequest, TestServer } from '../integrations/models/testServer';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let maker: TestServer;
let answer: Parameters<typeof TestServer.start>[0];

beforeEach(async () => {
  // The spaces around the text are deliberate, since the tests expect the transcript without them.
  answer = () => ({ text: ' Hello there. ' });
  // The extra function looks up `answer` for each request, so a test can change the reply while
  // the server runs. Passing `answer` directly would fix the first one.
  maker = await TestServer.start((asked) => answer(asked));
  // The server has to start first, because the engine needs its address.
  tolva = await TestEngine.start({ testProviderUrl: maker.url });
});
afterEach(() => Promise.all([tolva.remove(), maker.stop()]));

const change = (fields: object) => tolva.call('PATCH', '/api/config', fields);
const status = async () => (await tolva.call('GET', '/api/tolva-stt/status')).body;
const audioBase64 = Buffer.from('sound').toString('base64');
/**
 * Fields given by a test override the defaults. The default "auto" means that no language is
 * passed on, so a configured language can apply.
 */
const transcribe = (fields: object = {}, path = 'transcribe') =>
  tolva.call('POST', `/api/tolva-stt/${path}`, {
    audioBase64,
    mimeType: 'audio/webm',
    language: 'auto',
    ...fields,
  });

/**
 * Reads a multipart body into an object. A plain field gives its value, and a file gives its name
 * and content, such as "speech.webm: sound". The pattern skips the other headers of a file part
 * and ends a value at the first line break followed by "--", so test values must not contain that
 * sequence.
 */
const parseFormFields = ({ text }: RecordedRequest) =>
  Object.fromEntries(
    [
      ...text.matchAll(/name="(\w+)"(?:; filename="([^"]+)"[\s\S]*?)?\r\n\r\n([\s\S]*?)\r\n--/g),
    ].map(([, name, file, value]) => [name, file ? `${file}: ${value}` : value]),
  );

/** The requests follow the public API documentation of each service. */
test.each([
  {
    name: 'OpenAI',
    config: { openai: { key: 'k-1234567' } },
    path: '/audio/transcriptions',
    headers: { authorization: 'Bearer k-1234567' },
    fields: { model: 'gpt-4o-mini-transcribe', language: 'de', prompt: 'Before.' },
  },
  {
    name: 'Groq',
    config: { groq: { key: 'k-1234567' } },
    path: '/audio/transcriptions',
    headers: { authorization: 'Bearer k-1234567' },
    fields: { model: 'whisper-large-v3-turbo', language: 'de', prompt: 'Before.' },
  },
  {
    name: 'ElevenLabs',
    config: { openai: { key: 'k-7654321' }, tts: { key: 'k-1234567', hearWith: 'elevenlabs' } },
    path: '/speech-to-text',
    headers: { 'xi-api-key': 'k-1234567' },
    fields: { model_id: 'scribe_v1', language_code: 'de' },
  },
])('$name transcribes speech with its API key', async ({ name, config, path, headers, fields }) => {
  // Checked before any key is saved, so the later result must come from this case's configuration.
  expect(await status()).toEqual({ streamingChunks: false, service: null });
  expect(await transcribe()).toMatchObject({ status: 409, body: { code: 'no_speech_service' } });
  await change(config);
  expect(await status()).toEqual({ streamingChunks: true, service: name });
  const transcript = await transcribe({ language: 'de', prompt: 'Before.', seq: 1 }, 'chunk');
  expect(transcript.body).toEqual({ text: 'Hello there.' });
  // Requests for a list of models have no body, so the first request with text is the one that
  // carries the recording.
  const asked = maker.requests.find(({ text }) => text !== '') as RecordedRequest;
  expect(asked).toMatchObject({ path, headers });
  // toEqual also fails on additional fields. It thereby shows that ElevenLabs is not sent the
  // prompt, although the page supplied one.
  expect(parseFormFields(asked)).toEqual({ ...fields, file: 'speech.webm: sound' });
});

test('a custom server transcribes speech if it offers a speech model', async () => {
  // One server plays two, told apart by the first part of the path. "talk" offers no speech model,
  // while "hear" offers one beside an ordinary model.
  const own = await TestServer.start(({ path }) => {
    if (path === '/talk/models') return { data: [{ id: 'small' }] };
    if (path === '/hear/models') return { data: [{ id: 'small' }, { id: 'faster-whisper-small' }] };
    return path === '/hear/audio/transcriptions' ? { text: 'Heard at home.' } : undefined;
  });
  const add = (displayName: string) =>
    tolva.call('POST', '/api/instances/openai-compat', {
      displayName,
      url: `${own.url}/${displayName}`,
    });
  await add('talk');
  expect(await status()).toMatchObject({ service: null });
  await add('hear');
  // The page sends "auto", so the "et" expected below can only come from this setting.
  await change({ tts: { hearLanguage: 'et' } });
  expect(await status()).toMatchObject({ service: 'hear' });
  expect((await transcribe()).body).toEqual({ text: 'Heard at home.' });
  expect(parseFormFields(own.requests.at(-1) as RecordedRequest)).toMatchObject({
    model: 'faster-whisper-small',
    language: 'et',
  });
  // afterEach does not know this server, so the test has to stop it.
  await own.stop();
});

// Each row holds the service's reply, the status for the page and the error code. The status is
// not simply passed on: 401 becomes 403 and 500 becomes 503, as does a reply that is not JSON.
test.each([
  [401, 403, 'key_refused'],
  [429, 429, 'too_many_requests'],
  [500, 503, 'server_failed'],
  ['no JSON', 503, 'server_failed'],
])(
  'returns a matching error when the speech service responds with %s',
  async (reply, status, code) => {
    await change({ openai: { key: 'k-1234567' } });
    // Set after the key is saved, so the configuration change still meets the normal reply.
    answer = () => reply;
    expect(await transcribe()).toMatchObject({ status, body: { code } });
  },
);

test('cancels the request to the speech service when the page cancels its request', async () => {
  const page = new AbortController();
  const ended = new Promise<void>((resolve) => {
    // Aborting from inside the reply ensures that the request has already reached the service. The
    // list of models is answered first without aborting, or the page would give up before any
    // recording was sent.
    answer = ({ path, closed }) => {
      if (path === '/models') return {};
      void closed.then(resolve);
      page.abort();
      // Holds the reply back until the connection closes, so the transcription cannot finish
      // before the cancellation.
      return closed.then(() => 200);
    };
  });
  await change({ openai: { key: 'k-1234567' } });
  const call = { method: 'POST', body: 'RIFF', signal: page.signal };
  await expect(tolva.fetch(`/api/tts/transcribe`, call)).rejects.toThrow();
  // Resolves only when the service sees its connection close. If the engine did not pass the
  // cancellation on, the test would time out here.
  await ended;
});
