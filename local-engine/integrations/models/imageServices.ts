/*
 * Defines the services that can create images, keyed by the provider name that the settings store.
 * `access` reads the address and key of a service, and its result is then passed to `listModels`
 * and `generate`. OpenAI, xAI and the user's own server share listAllModels and createGenerator,
 * while Gemini has its own protocol. Every generated picture passes through toImageFile, which
 * determines its type or throws.
 */
import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { fetchNamedBy } from '../connectors/namedAddresses';
import { fetchFor, requireUrlAccess } from '../networkAccess';
import { readApiKey } from '../settings/config';
import { callService, readRecords } from './callService';
import { callGemini, findInlineData, GEMINI_URL, listGeminiModels } from './gemini';

export interface ImageFile {
  content: Uint8Array;
  mime: string;
}

export interface ImageServiceAccess {
  url: string;
  key: string;
  /**
   * Among these services only `custom` sets this, with the result of fetchFor.
   */
  fetch?: typeof fetch;
}

export interface ImageRequest {
  w: Workspace;
  prompt: string;
  /** Level of detail: low, medium or high. */
  quality: string;
  signal?: AbortSignal;
}

interface ImageService {
  name: string;
  /** Returns undefined if the service is not connected. */
  access: (w: Workspace) => ImageServiceAccess | undefined;
  listModels: (
    access: ImageServiceAccess,
    w: Workspace,
  ) => Promise<{ id: string; name?: string }[]>;
  generate: (
    access: ImageServiceAccess,
    model: string,
    request: ImageRequest,
  ) => Promise<ImageFile>;
}

/**
 * Only the user's own server can have an empty key, and then no authorization header is sent.
 */
const bearer = ({ key }: ImageServiceAccess): Record<string, string> =>
  key ? { authorization: `Bearer ${key}` } : {};

/**
 * The first name that has a key wins, so for OpenAI `imageGen.key` comes before `openai.key`.
 * Without a key the service counts as not connected.
 */
const findProviderAccess =
  (url: string, ...keys: string[]) =>
  (w: Workspace): ImageServiceAccess | undefined => {
    const [key] = keys.flatMap((name) => readApiKey(w, name) ?? []);
    return key ? { url: w.settings.testProviderUrl ?? url, key } : undefined;
  };

/** Returns all models of the service, the newest first. */
const listAllModels = async (access: ImageServiceAccess) => {
  const response = await callService(`${access.url}/models`, {
    headers: bearer(access),
    timeoutMs: 10_000,
    fetch: access.fetch,
  });
  // Models without a creation time count as 0 and come last: times of 5, none and 9 give the order
  // 9, 5, none.
  return (await readRecords(response, 'data'))
    .sort((one, other) => Number(other.created ?? 0) - Number(one.created ?? 0))
    .map(({ id }) => ({ id: String(id) }));
};

/**
 * Judges by the id alone. `imagine` does not contain `image`, so it needs its own alternative.
 */
const listImageModels = async (access: ImageServiceAccess) =>
  (await listAllModels(access)).filter(({ id }) => /image|imagine/i.test(id));

/**
 * Each character stands for one byte, so the content must be decoded as latin1. In UTF-8 the bytes
 * above 0x7f would not survive, and PNG and JPEG would never match.
 */
const imageSignatures = { 'image/png': '\x89PNG', 'image/jpeg': '\xff\xd8', 'image/webp': 'RIFF' };

/** Detects the type by the first bytes, because not all servers report it. */
function toImageFile(content: Uint8Array): ImageFile {
  // Four bytes cover the longest signature. Shorter or empty content is allowed, matches nothing
  // and leads to the error below.
  const start = Buffer.from(content.subarray(0, 4)).toString('latin1');
  const [mime] = Object.entries(imageSignatures).find(([, bytes]) => start.startsWith(bytes)) ?? [];
  if (!mime) throw new ApiError(400, 'server_failed', 'The service did not send a picture.');
  return { content, mime };
}

/** Generates images through the OpenAI-compatible API, which most servers support. */
const createGenerator =
  (extraFields: (request: ImageRequest) => object = () => ({})): ImageService['generate'] =>
  async (access, model, request) => {
    const { w, prompt, signal } = request;
    const response = await callService(`${access.url}/images/generations`, {
      headers: bearer(access),
      body: { model, prompt, n: 1, ...extraFields(request) },
      timeoutMs: 180_000,
      signal,
      fetch: access.fetch,
    });
    // An empty list falls back to an empty object, so that both fields are undefined instead of
    // the destructuring failing.
    const [{ b64_json: base64, url } = {}] = await readRecords(response, 'data');
    if (typeof base64 === 'string') return toImageFile(Buffer.from(base64, 'base64'));
    // The empty array matches no signature, so toImageFile throws its error about the missing
    // picture.
    if (typeof url !== 'string' || !URL.canParse(url)) return toImageFile(new Uint8Array());
    await requireUrlAccess(w, { url });
    // A `data:` address contains the picture itself, so the plain fetch can decode it. The
    // download gets no authorization header, because the address comes from the response and may
    // belong to another host.
    const send = url.startsWith('data:') ? fetch : fetchNamedBy(w, access.url);
    const file = await callService(url, { signal, fetch: send });
    return toImageFile(new Uint8Array(await file.arrayBuffer()));
  };

export const imageServices: Record<string, ImageService> = {
  openai: {
    name: 'OpenAI',
    access: findProviderAccess('https://api.openai.com/v1', 'imageGen.key', 'openai.key'),
    listModels: listImageModels,
    generate: createGenerator(({ quality }) => ({ quality })),
  },
  gemini: {
    name: 'Gemini',
    access: findProviderAccess(GEMINI_URL, 'imageGen.geminiKey'),
    listModels: async (access) =>
      (await listGeminiModels(access)).filter(
        ({ id, methods }) => id.includes('image') && methods.includes('generateContent'),
      ),
    async generate(access, model, { prompt, signal }) {
      const body = { contents: [{ parts: [{ text: prompt }] }] };
      const response = await callGemini(access, `/models/${model}:generateContent`, body, signal);
      // Takes the first picture and skips text parts. The type that Gemini reports is ignored,
      // because toImageFile detects it.
      const [image] = findInlineData(response);
      if (image) return toImageFile(image.content);
      throw new ApiError(
        400,
        'service_refused',
        'The model did not create a picture from this text.',
      );
    },
  },
  xai: {
    name: 'xAI',
    access: findProviderAccess('https://api.x.ai/v1', 'xai.key'),
    listModels: listImageModels,
    generate: createGenerator(() => ({ response_format: 'b64_json' })),
  },
  custom: {
    name: 'Own server',
    // An address is enough to be connected, as the key is optional. Slashes at the end are removed
    // because paths such as `/models` are appended.
    access(w) {
      const { customUrl: url } = readConfigGroup(w, 'imageGen');
      if (typeof url !== 'string' || !url) return undefined;
      const key = readApiKey(w, 'imageGen.customApiKey') ?? '';
      return { url: url.replace(/\/+$/, ''), key, fetch: fetchFor(w) };
    },
    async listModels(access, w) {
      const { customModel: model } = readConfigGroup(w, 'imageGen');
      // A configured model is returned without a request, so it also works with a server that
      // cannot list its models.
      return typeof model === 'string' && model ? [{ id: model }] : listAllModels(access);
    },
    generate: createGenerator(),
  },
};
