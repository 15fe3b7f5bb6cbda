import { createStore } from '../../engine/store';
import { writeClipboardText } from '../clipboard';
import { findUnlistedShares, mergeShareLists } from './lists';
import {
  type CanvasShareRecord,
  type CanvasShareStatus,
  isValidPin,
  parseShareList,
  parseShareRecord,
  readAudience,
  type ShareAudience,
  type ShareChoices,
} from './records';
import { createShare, listShares, revokeShare, type SharedPage } from './shareCalls';
import { openShareStore } from './shareStore';

export interface ShareView extends ShareChoices {
  isBusy: boolean;
  /** Keys of texts; empty where there is nothing to say. */
  error: string;
  notice: string;
  /** Of this app, from this device. */
  shares: readonly CanvasShareRecord[];
  /** Open links that this device does not know from any app. */
  unlisted: readonly CanvasShareStatus[];
  sync: 'loading' | 'ok' | 'failed';
  /** Who can open links; null until the engine has said it. */
  audience: ShareAudience | null;
  freshId: string | null;
  copiedId: string | null;
}

export type ShareSession = ReturnType<typeof createShareSession>;

export const TOO_LARGE =
  'Макет больше 512 КБ — ссылку не создать. Уберите картинки в base64 или вынесите данные в JSON.';

const creationErrors: Record<number, string> = {
  401: 'Войдите снова, чтобы создать ссылку.',
  404: 'Ссылки пока недоступны на сервере — попробуйте позже.',
  405: 'Ссылки пока недоступны на сервере — попробуйте позже.',
  413: TOO_LARGE,
};

/** The links of one app while their dialog is open. */
export function createShareSession(stateKey: string, accountId: string | null | undefined) {
  const store = openShareStore(accountId);
  const view = createStore<ShareView>({
    ttl: '7d',
    brandMode: 'tolva',
    pin: '',
    isBusy: false,
    error: '',
    notice: '',
    shares: store.read(stateKey),
    unlisted: [],
    sync: 'loading',
    audience: null,
    freshId: null,
    copiedId: null,
  });
  let isOpen = true;

  /** Brings the lists up to date with the engine. */
  async function sync(): Promise<void> {
    const asked = store.readIds();
    const { ok, body } = await listShares();
    if (!isOpen) return;
    const known = ok ? parseShareList(body) : null;
    if (!known) {
      view.set({ sync: 'failed' });
      return;
    }
    const stored = store.read(stateKey);
    const shares = [
      ...mergeShareLists(
        stored.filter(({ id }) => asked.has(id)),
        known,
      ),
      // A link made in the meantime may be too new for the answer.
      ...stored.filter(({ id }) => !asked.has(id)),
    ];
    store.write(stateKey, shares);
    const unlisted = findUnlistedShares(known, store.readIds());
    view.set({ shares, unlisted, sync: 'ok', audience: readAudience(body) });
  }

  return {
    view,
    sync,

    /** Until the returned function is called. */
    open(): () => void {
      isOpen = true;
      void sync();
      return () => {
        isOpen = false;
      };
    },

    async create(page: SharedPage): Promise<void> {
      const choices = view.get();
      if (choices.isBusy || !isValidPin(choices.pin)) return;
      view.set({ isBusy: true, error: '' });
      const { ok, status, body } = await createShare(page, choices);
      const share = ok ? parseShareRecord(body, choices, page.version) : null;
      // Also when the dialog is closed by now: the page is public all the same.
      const shares = share && store.append(stateKey, share);
      if (shares) {
        view.set({ isBusy: false, shares, freshId: share.id, pin: '', notice: '' });
        return;
      }
      view.set({ isBusy: false });
      const known = ok ? undefined : creationErrors[status];
      view.set({ error: known ?? 'Не удалось создать ссылку — попробуйте ещё раз.' });
      // The engine may have made the link although its answer got lost.
      if (!known) await sync();
    },

    async revoke(id: string): Promise<void> {
      view.set({ error: '', notice: '' });
      const { ok, status, body } = await revokeShare(id);
      if (ok && (body.status ?? 'revoked') === 'revoked') {
        const shares = store.markRevoked(stateKey, id);
        const { freshId, unlisted } = view.get();
        view.set({
          shares,
          unlisted: unlisted.filter((share) => share.id !== id),
          freshId: freshId === id ? null : freshId,
          notice: 'Ссылка отозвана',
        });
      } else {
        view.set({
          error:
            status === 404
              ? 'Сервер не нашёл эту ссылку — список обновлён.'
              : 'Не удалось отозвать ссылку — попробуйте ещё раз.',
        });
      }
      await sync();
    },

    async copy({ id, url }: Pick<CanvasShareStatus, 'id' | 'url'>): Promise<void> {
      if (!(await writeClipboardText(url))) {
        view.set({ error: 'Не удалось скопировать — выделите ссылку вручную.' });
        return;
      }
      view.set({ copiedId: id, error: '' });
    },
  };
}
