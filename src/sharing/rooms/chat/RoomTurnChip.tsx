/*
 * Shows the state of a bot's answer as a coloured pill, with a button in the two states that allow
 * an action. A message without a turnState shows nothing; otherwise that state picks the tone, the
 * translated text and the button. A button also needs its callback from the parent: onOpen for
 * done, onRetry for failed.
 */
import type { RoomMessage, RoomTurnState } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { type TextValues, translate } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { Pill, type PillTone } from '../../../shell/kit/Pill';
import { Spinner } from '../../../shell/kit/Spinner';

/**
 * The Record type demands an entry for each state, so a state added to RoomTurnState does not
 * compile until it has a tone here and a text in formatState.
 */
const tones: Record<RoomTurnState, PillTone> = {
  queued: 'muted',
  working: 'neutral',
  awaiting_owner: 'warning',
  done: 'success',
  failed: 'danger',
  stopped: 'muted',
};

function formatState(state: RoomTurnState, message: RoomMessage): string {
  // The whole table is built on each call, whatever the state is. A queued answer with a nextName
  // takes the key that mentions this name, one without it the plain key.
  const texts: Record<RoomTurnState, [key: string, values?: TextValues]> = {
    queued: message.nextName
      ? ['r20a.st_queued_next', { name: message.nextName }]
      : ['r20a.st_queued'],
    working: ['r20a.st_working'],
    awaiting_owner: ['r20a.st_awaiting'],
    done: ['r20a.st_done', { name: message.authorName }],
    failed: ['r20a.st_failed'],
    stopped: ['r20a.st_stopped', { name: message.stoppedBy ?? '—' }],
  };
  return translate(...texts[state]);
}

interface RoomTurnChipProps {
  message: RoomMessage;
  onRetry?: () => void;
  /** Scrolls to the answer. */
  onOpen?: () => void;
}

/** The state of a bot's answer. */
export function RoomTurnChip({ message, onRetry, onOpen }: RoomTurnChipProps) {
  const { t } = useI18n();
  const state = message.turnState;
  if (!state) return null;
  return (
    <span className="r20a-turn" data-r20a-turn={state}>
      <Pill tone={tones[state]}>
        {state === 'working' && <Spinner />}
        {formatState(state, message)}
      </Pill>
      {state === 'done' && onOpen && (
        <Button
          size="sm"
          variant="ghost"
          aria-label={t('r20a.open_reply')}
          title={t('r20a.open_reply')}
          data-r20a-open-reply=""
          onClick={onOpen}
        >
          ›
        </Button>
      )}
      {state === 'failed' && onRetry && (
        <Button size="sm" data-r20a-retry="" onClick={onRetry}>
          {t('r20a.retry')}
        </Button>
      )}
    </span>
  );
}
