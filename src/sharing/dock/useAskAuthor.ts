import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { Lease } from '../../engine/records/lease';
import { translate } from '../../i18n/translate';
import { showSharingToast } from '../SharingToastHost';
import { sharingErrorInfo } from '../sharingErrors';
import { type Wish, wishTexts } from '../wishes';

/** What the guest reads where the author can only be asked directly. */
const advice: Record<Wish, string> = {
  topup: 'Напишите автору бота — он может пополнить бюджет в «Кодах и доступах».',
  extend: 'Напишите автору бота — он может продлить доступ одним нажатием.',
  tokens: 'seq85.ask_tokens_toast',
  protection: 'seq85.quota_ask_toast',
};

/** Asks the author for more, once for each trouble; `about` names the trouble. A no, which `refused` names,
 * is told and lets the guest ask again. */
export function useAskAuthor({ listingId, limit }: Lease, about: string, refused?: string) {
  const [asked, setAsked] = useState<{ about: string; refused?: string } | null>(null);
  const isNewRefusal = refused !== undefined && refused !== asked?.refused;
  const hasAsked = asked?.about === about && !isNewRefusal;

  async function ask(wish: Wish): Promise<void> {
    if (hasAsked) return;
    if (!listingId) {
      if (wish === 'topup' || wish === 'extend') setAsked({ about, refused });
      const isForGood = wish === 'tokens' && limit?.period === 'total';
      return showSharingToast(translate(isForGood ? 'seq85.ask_tokens_toast_total' : advice[wish]));
    }
    setAsked({ about, refused });
    try {
      await SharingApi.requestAccess(listingId, translate(wishTexts[wish]), null);
      showSharingToast(translate('Запрос отправлен автору'));
    } catch (failure) {
      setAsked(null);
      showSharingToast(sharingErrorInfo(failure).text);
    }
  }
  return { hasAsked, isRefused: refused !== undefined && !hasAsked, ask };
}
