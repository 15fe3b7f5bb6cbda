import { type Context, Hono } from 'hono';
import { readBody, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { findListener } from '../reach/voice/speechServices';
import { transcribe } from '../reach/voice/speechToText';

const MB = 1024 * 1024;
const MOST_AUDIO = 10 * MB;
/** The same in Base64, with the other fields. */
const MOST_JSON = 14 * MB;

/** What is heard ends with the request: the page breaks off pieces that are out of date. */
async function transcribeJson(c: Context<ApiEnv>) {
  const input = await readInput(c, MOST_JSON);
  const language = input.optionalText('language');
  const recording = {
    content: new Uint8Array(Buffer.from(input.text('audioBase64', { max: MOST_JSON }), 'base64')),
    mime: input.text('mimeType'),
    language: language === 'auto' ? undefined : language,
    prompt: input.optionalText('prompt', { mayBeBlank: true })?.trim(),
  };
  return c.json({ text: await transcribe(c.var.workspace, recording, c.req.raw.signal) });
}

/** Speech that becomes text. */
export const speech = new Hono<ApiEnv>()
  .get('/tolva-stt/status', async (c) => {
    const listener = await findListener(c.var.workspace);
    return c.json({ streamingChunks: listener !== undefined, service: listener?.name ?? null });
  })
  .post('/tolva-stt/transcribe', transcribeJson)
  .post('/tolva-stt/chunk', transcribeJson)
  .post('/tts/transcribe', async (c) => {
    const content = new Uint8Array(await readBody(c, MOST_AUDIO));
    const recording = { content, mime: 'audio/wav' };
    return c.json({ text: await transcribe(c.var.workspace, recording, c.req.raw.signal) });
  });
