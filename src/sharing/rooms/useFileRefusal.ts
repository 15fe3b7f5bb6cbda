import type { ClipboardEvent } from 'react';
import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { useFileDrop } from '../../shell/kit/useFileDrop';

const refuse = () =>
  showToast(
    translate('Комната пока принимает только текст. Файл прочтёт ваш бот в вашем личном чате.'),
  );

/** Tells whoever drops or pastes a file into a room that it takes only words. */
export function useFileRefusal() {
  const { handlers } = useFileDrop(refuse);
  return {
    ...handlers,
    onPaste({ clipboardData: { files, types } }: ClipboardEvent) {
      // Tables and documents bring a picture of their text along.
      if (files.length > 0 && !types.includes('text/plain')) refuse();
    },
  };
}
