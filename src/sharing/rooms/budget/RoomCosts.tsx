import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { findHost, formatRoomUsd } from '../roomRules';

/**
 * Explains who pays for the room, how much was used, and what happens when the limit is reached.
 */
export function RoomCosts({ room }: { room: Room }) {
  const { t } = useI18n();
  const host = findHost(room);
  if (!host || room.bots.every(({ payer }) => payer !== 'room')) return null;
  const { name, isMe } = host;
  const { capUsd, usedUsd, hasUncounted, hasUnpriced } = room.budget;
  const sums = { value0: formatRoomUsd(usedUsd), value1: formatRoomUsd(capUsd) };
  const limitText = isMe
    ? t('Пока потрачено {value0}. На {value1} боты остановятся, пока вы не поднимете лимит.', sums)
    : t('Пока потрачено {value0}. На {value1} боты остановятся, пока {value2} не поднимет лимит.', {
        ...sums,
        value2: name,
      });
  // All sentences are in one paragraph. Another sentence then rarely adds a line, which would
  // move the conversation.
  return (
    <p>
      {isMe
        ? t('«Платит комната» — значит, платите вы.')
        : t('«Платит комната» — значит, платит {value0}, а вы ничего не платите.', {
            value0: name,
          })}{' '}
      {capUsd !== null && limitText}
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
