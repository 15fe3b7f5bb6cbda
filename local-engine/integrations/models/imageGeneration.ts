/*
 * Lists the image models of the connected services and generates images with the chosen one.
 * generateImage gets its candidates from chooseImageModels, which takes the configured primary
 * model and the fallback, or the first listed model if no primary is set, and tries them in that
 * order. The services themselves come from imageServices, and requireUrlAccess must pass before a
 * service lists or generates anything.
 */
import { ApiError } from '../../base/http/apiError';
import { isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { requireUrlAccess } from '../networkAccess';
import { type ImageFile, type ImageRequest, imageServices } from './imageServices';

export interface MediaModel {
  provider: string;
  model: string;
}

export interface ListedMediaModel extends MediaModel {
  providerName: string;
  label: string;
}

/**
 * Returns the image models of all connected services. A service that fails does not hide the
 * others.
 */
export async function listImageModels(w: Workspace): Promise<ListedMediaModel[]> {
  const connected = Object.entries(imageServices).flatMap(([provider, service]) => {
    const access = service.access(w);
    return access ? [{ provider, painter: service, access }] : [];
  });
  const lists = await Promise.allSettled(
    connected.map(async ({ provider, painter: service, access }) => {
      await requireUrlAccess(w, access);
      return (await service.listModels(access, w)).map(({ id, name }) => ({
        provider,
        providerName: service.name,
        model: id,
        label: name ?? id,
      }));
    }),
  );
  // An error is thrown only if all lists failed. The check of `failure` covers the case without
  // connected services: `every` is true for an empty array, but there is no reason to throw, and
  // the result is an empty list.
  const [failure] = lists.filter((one) => one.status === 'rejected');
  if (failure && lists.every(({ status }) => status === 'rejected')) throw failure.reason;
  return lists.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
}

export const readMediaModel = (value: unknown): MediaModel | null =>
  isRecord(value) && typeof value.provider === 'string' && typeof value.model === 'string'
    ? { provider: value.provider, model: value.model }
    : null;

/** Whether images may cost money. Those from the user's own server (`custom`) are free. */
export const isPaidModel = ({ provider }: MediaModel): boolean => provider !== 'custom';

/** Returns the chosen model and its fallback, as far as their services are connected. */
export async function chooseImageModels(w: Workspace): Promise<MediaModel[]> {
  const { primary, fallback } = readConfigGroup(w, 'imageGen');
  // The services are asked for their models only if no valid primary is stored. If they have none,
  // `first` is undefined and the next line drops it.
  const first = readMediaModel(primary) ?? (await listImageModels(w))[0];
  const chosen = [first, readMediaModel(fallback)].flatMap((one) => one ?? []);
  const connected = chosen.filter(({ provider }) => imageServices[provider]?.access(w));
  if (connected.length > 0) return connected;
  throw new ApiError(400, 'no_image_model', 'No image model is connected.');
}

export interface GeneratedImage extends ImageFile {
  model: MediaModel;
}

/**
 * Callers cannot pass `quality` or `w`, because generateImage fills in both.
 */
interface GenerateOptions extends Omit<ImageRequest, 'quality' | 'w'> {
  /** Generates at the lowest quality, only to check that the model works. */
  isTest?: boolean;
}

export async function generateImage(
  w: Workspace,
  { isTest, ...request }: GenerateOptions,
): Promise<GeneratedImage> {
  const { complexity } = readConfigGroup(w, 'imageGen');
  // A missing or unknown complexity counts as medium. A test uses low whatever is configured.
  const wanted = ['low', 'medium', 'high'].find((one) => one === complexity) ?? 'medium';
  const quality = isTest ? 'low' : wanted;
  let firstError: unknown;
  for (const model of await chooseImageModels(w)) {
    const service = imageServices[model.provider];
    const access = service?.access(w);
    if (!service || !access) continue;
    try {
      await requireUrlAccess(w, access);
      return {
        ...(await service.generate(access, model.model, { ...request, w, quality })),
        model,
      };
    } catch (error) {
      // After the caller has aborted, this throws, so that the fallback does not start another
      // request.
      request.signal?.throwIfAborted();
      // Keeps the error of the earliest model: if the primary fails with A and the fallback with
      // B, the caller gets A.
      firstError ??= error;
    }
  }
  throw firstError;
}
