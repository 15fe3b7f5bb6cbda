import { useI18n } from '../../i18n/I18nProvider';

/** Returns a short name for a file type, such as "PDF" instead of "application/pdf". */
const formatFileType = ({ name, mime = '' }: { name: string; mime?: string | undefined }): string =>
  (/\.([a-z0-9]{1,5})$/i.exec(name)?.[1] ?? mime.split('/').at(-1) ?? '').toUpperCase();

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
