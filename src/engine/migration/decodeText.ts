import { translate } from '../../i18n/translate';
import { ImportError } from './openZip';

/** Decodes a text file. Windows programs save some texts as UTF-16 with a byte order mark. */
export function decodeText(bytes: Uint8Array): string {
  if (bytes.length === 0) {
    throw new ImportError(translate('Этот файл пуст. Экспорт нужно скачать ещё раз.'));
  }
  const [first, second] = bytes;
  const hasByteOrderMark =
    (first === 0xff && second === 0xfe) || (first === 0xfe && second === 0xff);
  const encoding = hasByteOrderMark ? (first === 0xff ? 'utf-16le' : 'utf-16be') : 'utf-8';
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    throw new ImportError(
      translate(
        'Это не архив и не текст в UTF-8. Нужен сам файл экспорта или текст, сохранённый в UTF-8.',
      ),
    );
  }
}
