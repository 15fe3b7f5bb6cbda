/*
 * Draws pictures through several services that share one shape in `painters`. A caller first gets
 * an `Access` from the workspace, or undefined when the service is not connected, and hands it to
 * `listModels` and `draw`. Whether the bytes come inside the answer or from a link, they end in
 * `asPicture`, which names their kind or refuses them.
 */
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { fetchFor, needReachableIn } from '../neighbours';
import { openKey } from '../settings/config';
import { askService, readList } from './askService';
import { askGemini, findInlineData, GEMINI, listGeminiModels } from './gemini';

export interface Picture {
  content: Uint8Array;
  mime: string;
}

export interface Access {
  url: string;
  key: string;
  fetch?: typeof fetch;
}

export interface Wish {
  w: Workspace;
  prompt: string;
  /** How much work goes into it. */
  quality: string;
  signal?: AbortSignal;
}

/** Somebody who draws. */
interface Painter {
  name: string;
  /** How to reach it; nothing as long as it is not connected. */
  access: (w: Workspace) => Access | undefined;
  listModels: (access: Access, w: Workspace) => Promise<{ id: string; name?: string }[]>;
  draw: (access: Access, model: string, wish: Wish) => Promise<Picture>;
}

/**
 * An empty key sends no header at all, which lets an own server work without one.
 */
const bearer = ({ key }: Access): Record<string, string> =>
  key ? { authorization: `Bearer ${key}` } : {};

const makerAt =
  (url: string, ...keys: string[]) =>
  (w: Workspace): Access | undefined => {
    // The order of the names matters: the first one that yields a key is used, so `imageGen.key`
    // goes before `openai.key`.
    const [key] = keys.flatMap((name) => openKey(w, name) ?? []);
    return key ? { url: w.settings.makersUrl ?? url, key } : undefined;
  };

/** The newest first. */
const listAll = async (access: Access) => {
  const answer = await askService(`${access.url}/models`, {
    headers: bearer(access),
    within: 10_000,
    fetch: access.fetch,
  });
  // Entries without `created` count as 0 and go behind the dated ones.
  return (await readList(answer, 'data'))
    .sort((one, other) => Number(other.created ?? 0) - Number(one.created ?? 0))
    .map(({ id }) => ({ id: String(id) }));
};

const listPainting = async (access: Access) =>
  (await listAll(access)).filter(({ id }) => /image|imagine/i.test(id));

const starts = { 'image/png': '\x89PNG', 'image/jpeg': '\xff\xd8', 'image/webp': 'RIFF' };

/** Tells the kind by the first bytes: servers do not always say it. */
function asPicture(content: Uint8Array): Picture {
  // Latin1 turns each byte into one character, so byte 0x89 equals '\x89' in `starts`; UTF-8
  // decoding would replace it and PNG would not match.
  const start = Buffer.from(content.subarray(0, 4)).toString('latin1');
  const [mime] = Object.entries(starts).find(([, bytes]) => start.startsWith(bytes)) ?? [];
  if (!mime) throw new Refusal(400, 'server_failed', 'The service has sent no picture.');
  return { content, mime };
}

/** Draws through the request that most servers share. */
const drawWith =
  (extra: (wish: Wish) => object = () => ({})): Painter['draw'] =>
  async (access, model, wish) => {
    // What `extra` returns is spread last into the body, so it can add fields or override the
    // shared ones.
    const { w, prompt, signal } = wish;
    const answer = await askService(`${access.url}/images/generations`, {
      headers: bearer(access),
      body: { model, prompt, n: 1, ...extra(wish) },
      within: 180_000,
      signal,
      fetch: access.fetch,
    });
    const [{ b64_json: inside, url } = {}] = await readList(answer, 'data');
    if (typeof inside === 'string') return asPicture(Buffer.from(inside, 'base64'));
    // Empty bytes match no known start, so this ends in the refusal of `asPicture`.
    if (typeof url !== 'string' || !URL.canParse(url)) return asPicture(new Uint8Array());
    // The link comes from the answer of the server, so it is checked before anything is fetched
    // from it. The download then goes out without the key.
    await needReachableIn(w, { url });
    return asPicture(
      new Uint8Array(await (await askService(url, { signal, fetch: fetchFor(w) })).arrayBuffer()),
    );
  };

export const painters: Record<string, Painter> = {
  openai: {
    name: 'OpenAI',
    access: makerAt('https://api.openai.com/v1', 'imageGen.key', 'openai.key'),
    listModels: listPainting,
    draw: drawWith(({ quality }) => ({ quality })),
  },
  gemini: {
    name: 'Gemini',
    access: makerAt(GEMINI, 'imageGen.geminiKey'),
    listModels: async (access) =>
      (await listGeminiModels(access)).filter(
        ({ id, methods }) => id.includes('image') && methods.includes('generateContent'),
      ),
    async draw(access, model, { prompt, signal }) {
      const body = { contents: [{ parts: [{ text: prompt }] }] };
      const answer = await askGemini(access, `/models/${model}:generateContent`, body, signal);
      // Only the first picture in the answer is used; none at all leads to the refusal below.
      const [picture] = findInlineData(answer);
      if (picture) return asPicture(picture.content);
      throw new Refusal(400, 'service_refused', 'The model has drawn nothing for these words.');
    },
  },
  xai: {
    name: 'xAI',
    access: makerAt('https://api.x.ai/v1', 'xai.key'),
    listModels: listPainting,
    draw: drawWith(() => ({ response_format: 'b64_json' })),
  },
  custom: {
    name: 'Own server',
    access(w) {
      const { customUrl: url } = readGroup(w, 'imageGen');
      if (typeof url !== 'string' || !url) return undefined;
      const key = openKey(w, 'imageGen.customApiKey') ?? '';
      // Trailing slashes go because paths such as `/models` are appended with their own.
      return { url: url.replace(/\/+$/, ''), key, fetch: fetchFor(w) };
    },
    async listModels(access, w) {
      const { customModel: model } = readGroup(w, 'imageGen');
      // A model named in the settings spares the request; otherwise the whole list is shown,
      // without the filter by name that `listPainting` applies.
      return typeof model === 'string' && model ? [{ id: model }] : listAll(access);
    },
    draw: drawWith(),
  },
};
