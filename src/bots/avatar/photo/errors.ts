/*
 * Ties each failure code of the avatar photo steps to a text for the user; the error itself
 * carries only the code, and the text is translated when it is asked for.
 */
import { translate } from '../../../i18n/translate';

const errorTexts = {
  type: 'Нужна картинка PNG, JPEG или WebP.',
  size: 'Файл больше 8 МБ — выберите фото поменьше.',
  decode: 'Не удалось прочитать фото.',
  encode: 'Не получилось сжать фото до 48 КБ — попробуйте другое.',
};
export type AvatarImageCode = keyof typeof errorTexts;

export class AvatarImageError extends Error {
  constructor(readonly code: AvatarImageCode) {
    super(`avatar image: ${code}`);
    this.name = 'AvatarImageError';
  }
}

/**
 * An error of another class gets the text for `decode`.
 */
export const avatarErrorText = (error: unknown) =>
  translate(errorTexts[error instanceof AvatarImageError ? error.code : 'decode']);
