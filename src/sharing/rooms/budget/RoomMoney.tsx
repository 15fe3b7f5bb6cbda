import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { countsNothing, formatRoomUsd, hostOf } from '../roomRules';

/** Behind the room stands a person: who pays, how much at most, and what happens then. */
export function RoomMoney({ room }: { room: Room }) {
  const { t } = useI18n();
  const host = hostOf(room);
  const { capUsd, hasUncounted } = room.budget;
  const isCounting = !countsNothing(room.budget);
  if (!host || room.bots.every(({ payer }) => payer !== 'room')) return null;
  const { name, isMe } = host;
  const cap = formatRoomUsd(capUsd);
  return (
    <>
      <p>
        {isMe
          ? t('«Платит комната» — значит, платите вы.')
          : t('«Платит комната» — значит, платит {value0}, а вы ничего не платите.', {
              value0: name,
            })}
      </p>
      {capUsd !== null && isCounting && (
        <p>
          {isMe
            ? t(
                'Когда боты, за которых платит комната, потратят {value0}, они остановятся, пока вы не поднимете лимит.',
                {
                  value0: cap,
                },
              )
            : t(
                'Когда боты, за которых платит комната, потратят {value0}, они остановятся, пока {value1} не поднимет лимит.',
                {
                  value0: cap,
                  value1: name,
                },
              )}
        </p>
      )}
      {hasUncounted && <p>{t('Ответы со своего сервера не считаются: их цену никто не знает.')}</p>}
      {capUsd === null && isMe && (
        <p>{t('Лимита нет. Поставить его можно на вкладке «Доступ и лимиты».')}</p>
      )}
    </>
  );
}
