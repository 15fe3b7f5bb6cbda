import { writeClipboardText } from '../content/clipboard';
import { translate } from '../i18n/translate';
import { showSharingToast } from './SharingToastHost';

/** Copies the link and shows a toast with the result. Resolves to whether it worked. */
export async function copyLink(link: string): Promise<boolean> {
  const isCopied = await writeClipboardText(link);
  showSharingToast(
    translate(isCopied ? 'Ссылка скопирована' : 'Ссылка готова — скопируйте её вручную'),
  );
  return isCopied;
}
