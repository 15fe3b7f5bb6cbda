/*
 * Puts together the access tab of a room: people picker, members, invites, cost limit and the
 * rights of the bots. The limit section keeps a draft amount that the slider changes and the
 * button saves; saving goes to the server first and then into the rooms store. Controls that
 * change the limit, the pause or the invites render only for an admin, while the budget text and
 * the costs are there for everyone.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { DEFAULT_ROOM_BUDGET_USD } from '../../../engine/roomLimits';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Switch } from '../../../shell/kit/Switch';
import { showToast } from '../../../shell/kit/ToastHost';
import { formatRight } from '../budget/RoomBudgetRibbon';
import { RoomCosts } from '../budget/RoomCosts';
import { toggleRoomPause } from '../budget/toggleRoomPause';
import { CapSlider } from '../dialogs/CapSlider';
import { RoomPeoplePicker } from '../RoomPeoplePicker';
import { formatRoomUsd, roomBudgetText, unknownPriceText } from '../roomRules';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import { RoomInvites } from './RoomInvites';
import { RoomMembers } from './RoomMembers';
import './RoomAccessTab.css';

/**
 * Shown when the room lists no rights of its own. These are translation keys: formatRight
 * translates whatever starts with `r20a.` and shows other strings unchanged.
 */
const defaultRights = [
  'r20a.right_read',
  'r20a.right_reply',
  'r20a.right_files',
  'r20a.right_money',
];

function RoomCap({ room }: { room: Room }) {
  const { t } = useI18n();
  const { budget } = room;
  // The draft is read from the budget only on mount, so a limit that changes later does not move
  // the slider. A null limit starts at the default, which is why the hint below compares against
  // `budget.capUsd` and not against the draft.
  const [capUsd, setCapUsd] = useState(budget.capUsd || DEFAULT_ROOM_BUDGET_USD);
  const { isBusy, run } = useRoomAction();
  const save = () =>
    run(async () => {
      await RoomsApi.setCap(room.id, capUsd);
      // Whether the budget is exhausted has to be worked out again with the new limit: with $12
      // used, a limit of $10 gives true and $20 gives false. Reaching the limit exactly counts as
      // exhausted. Using `now` instead of the `room` prop keeps spending that arrived during the
      // request.
      patchRoom(room.id, (now) => ({
        budget: { ...now.budget, capUsd, exhausted: now.budget.usedUsd >= capUsd },
      }));
      showToast(t('r20a.cap_saved', { cap: formatRoomUsd(capUsd) }));
    });
  return (
    <section>
      {room.isAdmin && (
        <>
          <CapSlider value={capUsd} onChange={setCapUsd} />
          <div className="r20a-access__save">
            <Button size="sm" disabled={isBusy} data-r20a-save-cap="" onClick={save}>
              {t('ОК')}
            </Button>
            {/* The slider shows the default limit if the room has none. */}
            {budget.capUsd === null && (
              <small>
                {t('Сейчас лимита нет. «ОК» поставит {value0}.', { value0: formatRoomUsd(capUsd) })}
              </small>
            )}
            {budget.capUsd !== null && capUsd !== budget.capUsd && (
              <small>{t('не сохранено')}</small>
            )}
          </div>
        </>
      )}
      <div className="r20a-access__pause">
        <span>
          {roomBudgetText(budget)}
          {budget.hasUnpriced && ` · ${unknownPriceText(budget.usedUsd, budget)}`}
        </span>
        {room.isAdmin && (
          <>
            <span>{t('r20a.pause')}</span>
            <Switch
              label={t('r20a.pause')}
              checked={budget.paused}
              testId="room-pause"
              onChange={() => toggleRoomPause(room)}
            />
          </>
        )}
      </div>
      <RoomCosts room={room} />
    </section>
  );
}

/** The members of the room, its invite links, its budget, and what its bots can do. */
export function RoomAccessTab({ room }: { room: Room }) {
  const { t } = useI18n();
  // The two lists are never mixed: a single right on the room replaces all the defaults.
  const rights = room.rights.length > 0 ? room.rights : defaultRights;
  return (
    <div className="r20a-access">
      <section>
        <RoomPeoplePicker room={room} />
      </section>
      <RoomMembers room={room} />
      {room.isAdmin && <RoomInvites room={room} />}
      <RoomCap room={room} />
      <section>
        <h2>{t('r20a.what_can')}</h2>
        <ul className="r20a-access__rights">
          {rights.map((right) => (
            <li key={right}>
              <Check aria-hidden="true" />
              {formatRight(right)}
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
}
