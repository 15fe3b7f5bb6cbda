import { useI18n } from '../../i18n/I18nProvider';
import { formatFileType } from './formatFileType';

interface UnsupportedImageProps {
  file: Parameters<typeof formatFileType>[0];
}

/** Replaces an image in a format that the browser cannot show, such as HEIC. */
export function UnsupportedImage({ file }: UnsupportedImageProps) {
  const { t } = useI18n();
  return (
    <small>
      {t('Браузер не показывает этот файл {value0}. Скачайте его, чтобы посмотреть.', {
        value0: formatFileType(file),
      })}
    </small>
  );
}
