import { Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import type { ApiEnv, Workspace } from '../context';
import { findFilmModel, listFilmModels } from '../reach/models/films';
import { drawPicture, listPictureModels } from '../reach/models/pictures';
import { listVoices, speak } from '../reach/models/speech';

/** For screens that show why a service does not work as a part of their own answer. */
async function orReason<Answer extends object>(
  w: Workspace,
  work: () => Promise<Answer>,
): Promise<Answer | { ok: false; error: string }> {
  try {
    return await work();
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { ok: false, error: phrase(w, error.message) };
  }
}

const readModel = (input: Input) =>
  input.has('model') ? { provider: input.text('provider'), model: input.text('model') } : null;

/** Voices, pictures and films. */
export const media = new Hono<ApiEnv>()
  .get('/tts/voices', async (c) => {
    const w = c.var.workspace;
    return c.json(await orReason(w, async () => ({ voices: await listVoices(w) })));
  })
  .post('/tts/speak', async (c) => {
    const text = (await readInput(c)).text('text', { max: 100_000 });
    const { content, mime } = await speak(c.var.workspace, text);
    return c.body(new Uint8Array(content), 200, { 'content-type': mime });
  })
  .get('/media/models', async (c) => {
    const w = c.var.workspace;
    const [images, films] = await Promise.all([
      listPictureModels(w),
      listFilmModels(w).catch((error: unknown) => ({ error })),
    ]);
    // The maker of films is silent: others may draw all the same.
    if ('error' in films && images.length === 0) throw films.error;
    return c.json({ images, videos: 'error' in films ? [] : films });
  })
  .post('/images/test', async (c) => {
    const w = c.var.workspace;
    const draw = async () => {
      await drawPicture(w, { prompt: 'A small yellow sun, a simple icon', isTrial: true });
      return { ok: true };
    };
    return c.json(await orReason(w, draw));
  })
  // A clip costs dollars and minutes: whether the keys open the model is told without one.
  .post('/videos/test', async (c) => {
    const w = c.var.workspace;
    const wanted = readModel(await readInput(c));
    const find = async () => {
      await findFilmModel(w, wanted);
      return { ok: true };
    };
    return c.json(await orReason(w, find));
  });
