import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatRoomUsd, hostOf } from '../roomRules';

/** Behind the room stands a person: who pays, how much at most, what is used of it, and what happens then. */
export function RoomMoney({ room }: { room: Room }) {
  const { t } = useI18n();
  const host = hostOf(room);
  if (!host || room.bots.every(({ payer }) => payer !== 'room')) return null;
  const { name, isMe } = host;
  const { capUsd, usedUsd, hasUncounted, hasUnpriced } = room.budget;
  const sums = { value0: formatRoomUsd(usedUsd), value1: formatRoomUsd(capUsd) };
  const atEnd = isMe
    ? t('Пока потрачено {value0}. На {value1} боты остановятся, пока вы не поднимете лимит.', sums)
    : t('Пока потрачено {value0}. На {value1} боты остановятся, пока {value2} не поднимет лимит.', {
        ...sums,
        value2: name,
      });
  // One paragraph, which has room for another sentence without pushing the conversation down.
  return (
    <p>
      {isMe
        ? t('«Платит комната» — значит, платите вы.')
        : t('«Платит комната» — значит, платит {value0}, а вы ничего не платите.', {
            value0: name,
          })}{' '}
      {capUsd !== null && atEnd}
      {capUsd === null &&
        isMe &&
        t(
          'Пока потрачено {value0}. Лимита нет; поставить его можно на вкладке «Доступ и лимиты».',
          sums,
        )}{' '}
      {hasUncounted && t('Ответы с частного сервера здесь ничего не стоят.')}{' '}
      {hasUnpriced &&
        (capUsd === null
          ? t('Цена некоторых ответов неизвестна, в этой сумме их нет.')
          : t('Цена некоторых ответов неизвестна: они считаются по самой высокой.'))}
    </p>
  );
}
