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

/** Asks the author for more, once for each trouble; `about` names the trouble. */
export function useAskAuthor({ listingId, limit }: Lease, about: string) {
  const [askedAbout, setAskedAbout] = useState<string | null>(null);
  const hasAsked = askedAbout === about;

  async function ask(wish: Wish): Promise<void> {
    if (hasAsked) return;
    if (!listingId) {
      const isForGood = wish === 'tokens' && limit?.period === 'total';
      return showSharingToast(translate(isForGood ? 'seq85.ask_tokens_toast_total' : advice[wish]));
    }
    setAskedAbout(about);
    try {
      await SharingApi.requestAccess(listingId, translate(wishTexts[wish]), null);
      showSharingToast(translate('Запрос отправлен автору'));
    } catch (failure) {
      setAskedAbout(null);
      showSharingToast(sharingErrorInfo(failure).text);
    }
  }
  return { hasAsked, ask };
}
