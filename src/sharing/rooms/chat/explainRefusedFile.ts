import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { RoomPerson } from '../../../engine/records/roomTypes';
import { translate } from '../../../i18n/translate';

const ownersLimits = new Map([
  ['storage_full', 'В этой комнате больше нет места для файлов. Добавить его может {value0}.'],
  ['file_too_large', 'Файл больше, чем разрешено в этой комнате. Это может изменить {value0}.'],
]);

/** Why the room did not take a file. What only its owner can change, others read with that name. */
export function explainRefusedFile(error: unknown, people: RoomPerson[]): string {
  const owner = people.find(({ role }) => role === 'owner');
  const text = error instanceof EngineError && ownersLimits.get(error.code ?? '');
  return text && owner && !owner.isMe
    ? translate(text, { value0: owner.name })
    : engineErrorText(error);
}
