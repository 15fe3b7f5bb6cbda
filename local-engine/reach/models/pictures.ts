/*
 * Gathers the image models of the connected painters and has a picture drawn by one of them.
 * Drawing takes its candidates from the stored choice or, without a primary one, from the lists
 * that the services give at that moment, and asks one after the other until a picture comes back.
 * This module keeps nothing between calls: access is read anew from the workspace each time.
 */
import { isRecord } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { needReachableIn } from '../neighbours';
import { type Picture, painters, type Wish } from './painters';

export interface MediaModel {
  provider: string;
  model: string;
}

export interface ListedModel extends MediaModel {
  providerName: string;
  label: string;
}

/** The models that draw with what is connected. One service that is silent does not hide the others. */
export async function listPictureModels(w: Workspace): Promise<ListedModel[]> {
  const connected = Object.entries(painters).flatMap(([provider, painter]) => {
    const access = painter.access(w);
    return access ? [{ provider, painter, access }] : [];
  });
  const lists = await Promise.allSettled(
    connected.map(async ({ provider, painter, access }) => {
      await needReachableIn(w, access);
      return (await painter.listModels(access, w)).map(({ id, name }) => ({
        provider,
        providerName: painter.name,
        model: id,
        label: name ?? id,
      }));
    }),
  );
  const [failure] = lists.filter((one) => one.status === 'rejected');
  // With no painter connected, `every` is true of the empty list, but `failure` is undefined, so
  // the result is empty and no error.
  if (failure && lists.every(({ status }) => status === 'rejected')) throw failure.reason;
  return lists.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
}

export const asModel = (value: unknown): MediaModel | null =>
  isRecord(value) && typeof value.provider === 'string' && typeof value.model === 'string'
    ? { provider: value.provider, model: value.model }
    : null;

/** Whether drawing may cost money: a server of the user's own does not. */
export const isPaid = ({ provider }: MediaModel): boolean => provider !== 'custom';

/** The model that draws, and the one that steps in when it cannot. */
export async function choosePainters(w: Workspace): Promise<MediaModel[]> {
  const { primary, fallback } = readGroup(w, 'imageGen');
  // The services are asked for their lists only when no valid primary is stored. A primary whose
  // painter is not connected still counts here and drops out below, which leaves only the
  // fallback.
  const first = asModel(primary) ?? (await listPictureModels(w))[0];
  const chosen = [first, asModel(fallback)].flatMap((one) => one ?? []);
  const connected = chosen.filter(({ provider }) => painters[provider]?.access(w));
  if (connected.length > 0) return connected;
  throw new Refusal(400, 'no_image_model', 'No image model is connected.');
}

export interface Drawn extends Picture {
  by: MediaModel;
}

interface Order extends Omit<Wish, 'quality' | 'w'> {
  /** Only to see whether it works, for as little as possible. */
  isTrial?: boolean;
}

export async function drawPicture(w: Workspace, { isTrial, ...wish }: Order): Promise<Drawn> {
  const { complexity } = readGroup(w, 'imageGen');
  // A missing or unknown complexity counts as medium.
  const wanted = ['low', 'medium', 'high'].find((one) => one === complexity) ?? 'medium';
  const quality = isTrial ? 'low' : wanted;
  let reason: unknown;
  for (const by of await choosePainters(w)) {
    const painter = painters[by.provider];
    const access = painter?.access(w);
    if (!painter || !access) continue;
    try {
      await needReachableIn(w, access);
      return { ...(await painter.draw(access, by.model, { ...wish, w, quality })), by };
    } catch (error) {
      // A cancelled order ends here; otherwise the next model would still be asked to draw.
      wish.signal?.throwIfAborted();
      // When two models fail, the caller gets the error of the one tried first.
      reason ??= error;
    }
  }
  throw reason;
}
