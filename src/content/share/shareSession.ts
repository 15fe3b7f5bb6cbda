import { createStore } from '../../engine/store';
import { writeClipboardText } from '../clipboard';
import { findUnlistedShares, mergeShareLists } from './mergeShareLists';
import {
  type CanvasShareRecord,
  type CanvasShareStatus,
  isValidPin,
  parseAudience,
  parseShareList,
  parseShareRecord,
  type ShareAudience,
  type ShareOptions,
} from './shareRecords';
import { createShare, listShares, revokeShare, type SharedPage } from './shareRequests';
import { openShareStore } from './shareStore';

export interface ShareView extends ShareOptions {
  isBusy: boolean;
  /** Translation keys of the messages in the dialog. Empty if there is no message. */
  error: string;
  notice: string;
  /** The links to this app that were created on this device. */
  shares: readonly CanvasShareRecord[];
  /** The user's other active links, which are not stored on this device for any app. */
  unlisted: readonly CanvasShareStatus[];
  sync: 'loading' | 'ok' | 'failed';
  /** Who can open links. Null until the engine has responded. */
  audience: ShareAudience | null;
  newLinkId: string | null;
  copiedId: string | null;
}

export type ShareSession = ReturnType<typeof createShareSession>;

export const TOO_LARGE_TEXT =
  'Макет больше 512 КБ — ссылку не создать. Уберите картинки в base64 или вынесите данные в JSON.';

const creationErrors: Record<number, string> = {
  401: 'Войдите снова, чтобы создать ссылку.',
  404: 'Ссылки пока недоступны на сервере — попробуйте позже.',
  405: 'Ссылки пока недоступны на сервере — попробуйте позже.',
  413: TOO_LARGE_TEXT,
};

/** The state and the actions of the share dialog. */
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
    newLinkId: null,
    copiedId: null,
  });
  let isOpen = true;

  /** Updates the lists with the engine's current links. */
  async function sync(): Promise<void> {
    const idsAtRequest = store.readIds();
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
        stored.filter(({ id }) => idsAtRequest.has(id)),
        known,
      ),
      // Links that were created during the request may be missing in its response.
      ...stored.filter(({ id }) => !idsAtRequest.has(id)),
    ];
    store.write(stateKey, shares);
    const unlisted = findUnlistedShares(known, store.readIds());
    view.set({ shares, unlisted, sync: 'ok', audience: parseAudience(body) });
  }

  return {
    view,
    sync,

    /**
     * Loads the links when the dialog opens. Call the returned function when it closes, so that
     * late responses are ignored.
     */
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
      // The link is stored even if the dialog has been closed meanwhile, because the page is
      // public.
      const shares = share && store.append(stateKey, share);
      if (shares) {
        view.set({ isBusy: false, shares, newLinkId: share.id, pin: '', notice: '' });
        return;
      }
      view.set({ isBusy: false });
      const known = ok ? undefined : creationErrors[status];
      view.set({ error: known ?? 'Не удалось создать ссылку — попробуйте ещё раз.' });
      // The engine may have created the link although its response was lost.
      if (!known) await sync();
    },

    async revoke(id: string): Promise<void> {
      view.set({ error: '', notice: '' });
      const { ok, status, body } = await revokeShare(id);
      if (ok && (body.status ?? 'revoked') === 'revoked') {
        const shares = store.markRevoked(stateKey, id);
        const { newLinkId, unlisted } = view.get();
        view.set({
          shares,
          unlisted: unlisted.filter((share) => share.id !== id),
          newLinkId: newLinkId === id ? null : newLinkId,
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
