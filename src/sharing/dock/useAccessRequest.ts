import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { Lease } from '../../engine/records/lease';
import { translate } from '../../i18n/translate';
import { type AccessRequestKind, accessRequestTexts } from '../accessRequestTexts';
import { showSharingToast } from '../SharingToastHost';
import { sharingErrorInfo } from '../sharingErrors';

/**
 * Shown if the engine cannot deliver requests to the author. The guest then has to write to the
 * author directly.
 */
const contactAuthorTexts: Record<AccessRequestKind, string> = {
  topup: 'Напиши автору бота — он может пополнить бюджет в «Кодах и доступах».',
  extend: 'Напиши автору бота — он может продлить доступ одним нажатием.',
  tokens: 'seq85.ask_tokens_toast',
  protection: 'seq85.quota_ask_toast',
};

/**
 * Sends a request for more budget or time to the author of a shared bot, once for each `problem`.
 * `refused` identifies the last declined request. After a new refusal the guest can ask again.
 */
export function useAccessRequest({ listingId, limit }: Lease, problem: string, refused?: string) {
  const [asked, setAsked] = useState<{ about: string; refused?: string } | null>(null);
  const isNewRefusal = refused !== undefined && refused !== asked?.refused;
  const hasAsked = asked?.about === problem && !isNewRefusal;

  async function ask(kind: AccessRequestKind): Promise<void> {
    if (hasAsked) return;
    if (!listingId) {
      if (kind === 'topup' || kind === 'extend') setAsked({ about: problem, refused });
      const isTotalLimit = kind === 'tokens' && limit?.period === 'total';
      return showSharingToast(
        translate(isTotalLimit ? 'seq85.ask_tokens_toast_total' : contactAuthorTexts[kind]),
      );
    }
    setAsked({ about: problem, refused });
    try {
      await SharingApi.requestAccess(listingId, translate(accessRequestTexts[kind]), null);
      showSharingToast(translate('Запрос отправлен автору'));
    } catch (failure) {
      setAsked(null);
      showSharingToast(sharingErrorInfo(failure).text);
    }
  }
  return { hasAsked, isRefused: refused !== undefined && !hasAsked, ask };
}
