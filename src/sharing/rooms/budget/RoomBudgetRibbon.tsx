/*
 * Shows a bar with the room's budget above a body with its bots, costs and rights, which the user
 * can fold away. The open state is kept in a stored setting, while everything about the room comes
 * from the `room` prop. Stopping a turn calls the server and then patches the rooms store here;
 * pausing is handed to toggleRoomPause, and only its failure is handled here.
 */
import { ChevronDown, ChevronRight, Pause, Play, Square } from 'lucide-react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomBot } from '../../../engine/records/roomTypes';
import { storedValue } from '../../../engine/storedValue';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { mediaMatches } from '../../../shell/device/probe';
import { Button } from '../../../shell/kit/Button';
import { Pill, type PillTone } from '../../../shell/kit/Pill';
import { useStore } from '../../../shell/kit/useStore';
import { RoomBotFace } from '../RoomFace';
import {
  type BudgetState,
  botSpentText,
  canStopRoomTurn,
  findMe,
  roomBotNote,
  roomBudgetState,
  roomBudgetText,
  unknownPriceText,
} from '../roomRules';
import { patchRoom } from '../roomsStore';
import { showRoomError, useRoomAction } from '../useRoomAction';
import { RoomCosts } from './RoomCosts';
import { toggleRoomPause } from './toggleRoomPause';
import './RoomBudgetRibbon.css';

/**
 * The Record type makes the compiler ask for a tone whenever BudgetState gains a value.
 */
const tones: Record<BudgetState, PillTone> = {
  paused: 'muted',
  exhausted: 'danger',
  low: 'warning',
  ok: 'neutral',
};

/**
 * Whether the bar with the budget is open. Null means that the user has never opened or closed
 * it. Large screens then show it open, and phones closed.
 */
const ribbonSetting = storedValue<boolean | null>({
  key: 'tolva.r20a.ribbon',
  initial: null,
  // Only a stored "0" means closed; any other text is read as open.
  read: (text) => text !== '0',
  write: (isOpen) => (isOpen ? '1' : '0'),
});

/**
 * Used when the room has no rights of its own, like the list of the same name in the access tab,
 * but without the right for files.
 */
const defaultRights = ['r20a.right_read', 'r20a.right_reply', 'r20a.right_money'];

/**
 * Translation keys are told from ready text by their prefix alone. A right that does not start
 * with `r20a.` is shown exactly as it is.
 */
export const formatRight = (right: string): string =>
  right.startsWith('r20a.') ? translate(right) : right;

/**
 * A paused room outranks the bot's own status: a bot that is "working" in a paused room is shown
 * as paused. A status that matches none of the checks ends up as idle.
 */
function botStateText({ status }: RoomBot, isPaused: boolean): string {
  if (isPaused || status === 'paused') return translate('r20a.bot_paused');
  if (status === 'working') return translate('r20a.bot_working');
  return translate(status === 'done' ? 'r20a.bot_done' : 'r20a.bot_idle');
}

/** The costs of the room, the state of its bots, and the buttons that stop or pause them. */
export function RoomBudgetRibbon({ room }: { room: Room }) {
  const { t } = useI18n();
  const storedChoice = useStore(ribbonSetting, (value) => value);
  // `??` lets a stored false win, so a bar closed on a large screen stays closed; `||` would open
  // it again. The height condition covers phones held sideways: a window of 800 × 400 is too wide
  // for the first condition but matches the second.
  const isOpen = storedChoice ?? !mediaMatches('(max-width: 760px), (max-height: 440px)');
  const { isBusy, run } = useRoomAction();
  const { budget, activeTurn, bots } = room;
  const state = roomBudgetState(budget);
  const me = findMe(room.people)?.name;

  const stop = () =>
    run(async () => {
      // The id is fixed before the request, so the patch afterwards concerns the turn that was
      // stopped, even if the room has moved on to another.
      const turnId = activeTurn?.turnId ?? '';
      await RoomsApi.stop(room.id, turnId);
      // Clears the active turn only if it is still the stopped one: if turn A was stopped and B
      // has started meanwhile, B stays active. The messages of the stopped turn are marked at
      // once, with the user's name or a dash if it is not known.
      patchRoom(room.id, (now) => ({
        activeTurn: now.activeTurn?.turnId === turnId ? null : now.activeTurn,
        messages: now.messages.map((message) =>
          message.turnId === turnId
            ? { ...message, turnState: 'stopped', stoppedBy: me ?? '—' }
            : message,
        ),
      }));
    });
  // Needs a capital letter, because JSX treats a lowercase tag as an HTML element.
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className="r20a-ribbon">
      <div className="r20a-ribbon__bar">
        <Button
          size="sm"
          variant="ghost"
          aria-expanded={isOpen}
          data-r20a-ribbon=""
          onClick={() => ribbonSetting.set(!isOpen)}
        >
          <Chevron aria-hidden="true" />
          {t(isOpen ? 'r20a.ribbon' : 'r20a.ribbon_show')}
        </Button>
        <span data-r20a-budget={state}>
          <Pill tone={tones[state]}>{roomBudgetText(budget)}</Pill>
          {budget.hasUnpriced && <small>{unknownPriceText(budget.usedUsd, budget)}</small>}
        </span>
        {canStopRoomTurn(room) && (
          <Button
            size="sm"
            variant="danger"
            title={t('r20a.stop')}
            disabled={isBusy}
            data-r20a-stop=""
            onClick={stop}
          >
            <Square aria-hidden="true" />
            {t('r20a.stop')}
          </Button>
        )}
        {room.isAdmin && (
          <Button
            size="sm"
            variant="ghost"
            aria-pressed={budget.paused}
            title={t(budget.paused ? 'r20a.resume' : 'r20a.pause')}
            data-r20a-pause=""
            onClick={async () => {
              // toggleRoomPause reports failure by its result, so the error has to be shown here.
              // It does not go through `run`, so `isBusy` never disables this button.
              if (!(await toggleRoomPause(room))) showRoomError();
            }}
          >
            {budget.paused ? <Play aria-hidden="true" /> : <Pause aria-hidden="true" />}
            {t(budget.paused ? 'r20a.resume' : 'r20a.pause')}
          </Button>
        )}
      </div>
      {isOpen && (
        <div className="r20a-ribbon__body">
          {bots.map((bot) => (
            <div key={bot.id} className="r20a-ribbon__bot">
              <RoomBotFace name={bot.name} size={24} />
              <span>{bot.handle}</span>
              <small>
                {[botStateText(bot, budget.paused), roomBotNote(bot, me), botSpentText(bot, budget)]
                  .filter(Boolean)
                  .join(' · ')}
              </small>
            </div>
          ))}
          <RoomCosts room={room} />
          <p>
            {t('r20a.can')}:{' '}
            {(room.rights.length > 0 ? room.rights : defaultRights).map(formatRight).join(' · ')}
          </p>
          {budget.paused && <p role="status">{t('r20a.paused_room')}</p>}
        </div>
      )}
    </div>
  );
}
