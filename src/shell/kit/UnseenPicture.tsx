import { useI18n } from '../../i18n/I18nProvider';
import { fileKind } from './fileKind';

interface UnseenPictureProps {
  file: Parameters<typeof fileKind>[0];
}

/** Stands for a picture that is here, and of a kind that the browser cannot show, such as HEIC. */
export function UnseenPicture({ file }: UnseenPictureProps) {
  const { t } = useI18n();
  return (
    <small>
      {t('Браузер не показывает этот файл {value0}. Скачайте его, чтобы посмотреть.', {
        value0: fileKind(file),
      })}
    </small>
  );
}
