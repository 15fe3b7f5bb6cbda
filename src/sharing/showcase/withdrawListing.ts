import { SharingApi } from '../../engine/endpoints/sharing';
import { translate } from '../../i18n/translate';
import { showSharingToast } from '../SharingToastHost';
import { sharingErrorInfo } from '../sharingErrors';

/** Removes one of the user's own bots from the showcase. Resolves to whether it succeeded. */
export async function withdrawListing(slug: string): Promise<boolean> {
  try {
    await SharingApi.withdrawListing(slug);
    showSharingToast(translate('Бот убран с Витрины'));
    return true;
  } catch (failure) {
    showSharingToast(sharingErrorInfo(failure).text);
    return false;
  }
}
