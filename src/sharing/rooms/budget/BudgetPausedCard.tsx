/*
 * Tells the members of a room that its budget is used up and what they can do next. An admin gets
 * a button that calls `onLimit`; everybody else can ask for a top-up, which this card sends itself
 * through RoomsApi. Using one's own model is offered to both and is left to the parent through
 * `onOwnModel`.
 */
import { useState } from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { showToast } from '../../../shell/kit/ToastHost';
import { findHost } from '../roomRules';
import { useRoomAction } from '../useRoomAction';
import './BudgetPausedCard.css';

interface BudgetPausedCardProps {
  room: Room;
  onOwnModel: () => void;
  /** Opens the budget settings, where an admin can raise the limit. */
  onLimit: () => void;
}

/** Explains that the budget of the room is used up, and offers ways to continue. */
export function BudgetPausedCard({ room, onOwnModel, onLimit }: BudgetPausedCardProps) {
  const { t } = useI18n();
  // Lives only as long as the card is mounted, so a card mounted anew offers the request again.
  const [isRequested, setIsRequested] = useState(false);
  const { isBusy, run } = useRoomAction();
  // The flag is set after the server has answered. If the request fails, the button does not claim
  // success; once it succeeds, the button stays disabled with the "requested" label.
  const requestTopUp = () =>
    run(async () => {
      await RoomsApi.requestTopUp(room.id);
      setIsRequested(true);
      showToast(t('r20a.bp_requested'));
    });
  return (
    <section className="r20a-spent" aria-label={t('r20a.bp_title')} data-r20a-budget-paused="">
      <strong>{t('r20a.bp_title')}</strong>
      <p>
        {t('r20a.bp_sub')}{' '}
        {room.isAdmin
          ? t('Боты продолжат, когда вы поднимете лимит.')
          : t('Боты продолжат, когда {value0} поднимет лимит.', {
              value0: findHost(room)?.name ?? '—',
            })}
      </p>
      <div>
        {room.isAdmin ? (
          <Button size="sm" data-r20a-raise="" onClick={onLimit}>
            {t('r20a.cap')}
          </Button>
        ) : (
          <Button
            size="sm"
            disabled={isBusy || isRequested}
            data-r20a-topup=""
            onClick={requestTopUp}
          >
            {t(isRequested ? 'r20a.bp_requested' : 'r20a.bp_topup')}
          </Button>
        )}
        <Button size="sm" variant="ghost" data-r20a-own-model="" onClick={onOwnModel}>
          {t('r20a.bp_own')}
        </Button>
      </div>
    </section>
  );
}
