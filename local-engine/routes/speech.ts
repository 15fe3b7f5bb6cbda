import { type Context, Hono } from 'hono';
import { readBody, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { transcribe } from '../integrations/voice/speechToText';
import { findSpeechToTextService } from '../integrations/voice/speechToTextServices';

const MB = 1024 * 1024;
const MAX_AUDIO_BYTES = 10 * MB;
/**
 * Enough for a recording of the maximum size in Base64, which is a third larger, and the other
 * fields.
 */
const MAX_JSON_BYTES = 14 * MB;

/**
 * If the client aborts the request, because the recording is outdated, the transcription is
 * cancelled too.
 */
async function transcribeJson(c: Context<ApiEnv>) {
  const input = await readInput(c, MAX_JSON_BYTES);
  const language = input.optionalText('language');
  const recording = {
    content: new Uint8Array(
      Buffer.from(input.text('audioBase64', { max: MAX_JSON_BYTES }), 'base64'),
    ),
    mime: input.text('mimeType'),
    language: language === 'auto' ? undefined : language,
    prompt: input.optionalText('prompt', { mayBeBlank: true })?.trim(),
  };
  return c.json({ text: await transcribe(c.var.workspace, recording, c.req.raw.signal) });
}

export const speech = new Hono<ApiEnv>()
  .get('/tolva-stt/status', async (c) => {
    const listener = await findSpeechToTextService(c.var.workspace);
    return c.json({ streamingChunks: listener !== undefined, service: listener?.name ?? null });
  })
  .post('/tolva-stt/transcribe', transcribeJson)
  .post('/tolva-stt/chunk', transcribeJson)
  .post('/tts/transcribe', async (c) => {
    const content = new Uint8Array(await readBody(c, MAX_AUDIO_BYTES));
    const recording = { content, mime: 'audio/wav' };
    return c.json({ text: await transcribe(c.var.workspace, recording, c.req.raw.signal) });
  });
