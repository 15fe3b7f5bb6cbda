/*
 * Serves the routes for speech, for the list of image and video models, and for testing access to
 * such models. Each handler takes the workspace from the request context and passes it to the
 * integration functions. The voice list and both tests run inside `withErrorText`, so an
 * `ApiError` reaches the client as a normal JSON answer. Speech and the model list let errors
 * propagate instead.
 */
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv, Workspace } from '../context';
import { generateImage, listImageModels } from '../integrations/models/imageGeneration';
import { requireSpeechWithinCaps } from '../integrations/models/spendCaps';
import { isSpeechBilled, listVoices, synthesizeSpeech } from '../integrations/models/textToSpeech';
import { findVideoModel, listVideoModels } from '../integrations/models/videoGeneration';

/** Returns an error as a field of a successful response, because some screens read it there. */
async function withErrorText<Answer extends object>(
  w: Workspace,
  work: () => Promise<Answer>,
): Promise<Answer | { ok: false; error: string }> {
  try {
    return await work();
  } catch (error) {
    // Any other error is rethrown, so an unexpected failure does not look like a normal answer.
    if (!(error instanceof ApiError)) throw error;
    return { ok: false, error: translate(w, error.message) };
  }
}

/**
 * `provider` is read only when `model` is present. Null means that the request names no model.
 */
const readModel = (input: Input) =>
  input.has('model') ? { provider: input.text('provider'), model: input.text('model') } : null;

export const media = new Hono<ApiEnv>()
  .get('/tts/voices', async (c) => {
    const w = c.var.workspace;
    return c.json(await withErrorText(w, async () => ({ voices: await listVoices(w) })));
  })
  .post('/tts/speak', async (c) => {
    const w = c.var.workspace;
    const text = (await readInput(c)).text('text', { max: 100_000 });
    // The caps concern billed speech only, and they are checked before the synthesis that would
    // add to the cost.
    if (isSpeechBilled(w)) requireSpeechWithinCaps(w);
    const { content, mime } = await synthesizeSpeech(w, text);
    return c.body(new Uint8Array(content), 200, { 'content-type': mime });
  })
  .get('/media/models', async (c) => {
    const w = c.var.workspace;
    // The `catch` turns a failed video list into an `{ error }` value, so `Promise.all` still
    // resolves. A failure of `listImageModels` has no such catch and rejects the whole request.
    const [images, videos] = await Promise.all([
      listImageModels(w),
      listVideoModels(w).catch((error: unknown) => ({ error })),
    ]);
    // If the video provider does not answer, image models are still listed.
    if ('error' in videos && images.length === 0) throw videos.error;
    return c.json({ images, videos: 'error' in videos ? [] : videos });
  })
  .post('/images/test', async (c) => {
    const w = c.var.workspace;
    const testImages = async () => {
      await generateImage(w, { prompt: 'A small yellow sun, a simple icon', isTest: true });
      return { ok: true };
    };
    return c.json(await withErrorText(w, testImages));
  })
  // A video costs dollars and takes minutes, so the test only checks whether the keys give access
  // to the model.
  .post('/videos/test', async (c) => {
    const w = c.var.workspace;
    const choice = readModel(await readInput(c));
    const find = async () => {
      await findVideoModel(w, choice);
      return { ok: true };
    };
    return c.json(await withErrorText(w, find));
  });
