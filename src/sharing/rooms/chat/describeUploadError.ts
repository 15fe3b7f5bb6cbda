import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { RoomPerson } from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';

const ownerLimitTexts = new Map([
  ['storage_full', 'В этой комнате больше нет места для файлов. Добавить его может {value0}.'],
  ['file_too_large', 'Файл больше, чем разрешено в этой комнате. Это может изменить {value0}.'],
]);

/**
 * Returns why a file could not be uploaded to the room. If only the owner of the room can change
 * that, the text names the owner.
 */
export function describeUploadError(error: unknown, people: RoomPerson[]): string {
  const owner = people.find(({ role }) => role === 'owner');
  const text = error instanceof EngineError && ownerLimitTexts.get(error.code ?? '');
  return text && owner && !owner.isMe
    ? translate(text, { value0: owner.name })
    : engineErrorText(error);
}
