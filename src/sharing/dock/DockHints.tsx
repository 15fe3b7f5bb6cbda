/*
 * Turns the "hints" variant of the dock state into up to four independent strips, stacked in a
 * fixed order: pause, resumed, creator offer, low limit. RentedBotDock gets here only after the
 * readonly, protected and out states have returned their own notices, so none of those is checked
 * again. What is shown comes from the props, except for the dismissal of the creator offer, which
 * is kept in a stored value. The buttons change no dock state themselves: resuming sends a
 * request, and the pause strip stays until a later state arrives with `paused` set to "no".
 */
import { X } from 'lucide-react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { Lease } from '../../engine/records/lease';
import { storedValue } from '../../engine/storedValue';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { showSharingToast } from '../SharingToastHost';
import { sharingErrorInfo } from '../sharingErrors';
import type { DockState } from './dockState';
import type { RentedBotDockProps } from './RentedBotDock';

/**
 * The key holds no bot id, so closing the offer under one shared bot closes it under the others
 * too. This component only ever sets it to true.
 */
const isCreatorHintDismissed = storedValue<boolean>({
  key: 'tolva_creator_loop_dismissed',
  initial: false,
  // Only the exact text "1" counts as dismissed. Any other stored text brings the offer back.
  read: (text) => text === '1',
  write: (value) => (value ? '1' : null),
});

interface DockHintsProps extends Pick<RentedBotDockProps, 'onCreateBot' | 'onOpenBotSettings'> {
  state: Extract<DockState, { kind: 'hints' }>;
  lease: Lease;
  /** True if the bot could not answer before and its owner has solved the problem. */
  hasResumed: boolean;
}

/**
 * Hints above the text field that do not block the conversation: a pause, a low limit, or an
 * offer to create a bot.
 */
export function DockHints(props: DockHintsProps) {
  const { state, lease, hasResumed, onCreateBot, onOpenBotSettings } = props;
  const { t } = useI18n();
  const isDismissed = useStore(isCreatorHintDismissed, (value) => value);
  const { paused, isOwnPause, hasFirstResult, low } = state;
  // A refused message makes the pause urgent: the strip becomes an alert and adds that the draft
  // is saved. With "yes" it is a quiet status without that sentence.
  const isRefused = paused === 'refused';
  const showsCreator = hasFirstResult && !isDismissed;
  // Mirrors the conditions of the four strips below, so that no empty wrapper is left above the
  // text field. A new strip needs its condition here as well, or it stays hidden whenever it is
  // the only one.
  if (paused === 'no' && !hasResumed && !showsCreator && !low) return null;
  // Offered only for the guest's own pause. A failure ends in a toast, so the click handler leaves
  // no rejected promise behind.
  const resume = () =>
    SharingApi.grantAction(String(lease.grantId), 'resume').catch((failure) =>
      showSharingToast(sharingErrorInfo(failure).text),
    );
  // Called only while `low` is set. The optional chaining is there for the type, which is not
  // narrowed inside this closure.
  const formatRemaining = () => {
    if (low?.left) return t('seq85.left_tokens', { value0: low.left });
    // Used when no remaining amount could be given as text. At 85 percent used it shows 15. At
    // 99.6 the rounding gives 100 and so 0 left, and the lower bound keeps the number from going
    // negative.
    return t('seq85.left_pct', { value0: Math.max(0, 100 - Math.round(low?.percent ?? 0)) });
  };
  return (
    <div className="r19-dock-hints">
      {paused !== 'no' && (
        <div
          className={`r19-dock r19-dock--${isRefused ? 'cap' : 'quiet'}`}
          role={isRefused ? 'alert' : 'status'}
          data-r19-paused=""
        >
          <p>
            {isOwnPause
              ? t('Бот на паузе по твоей просьбе.')
              : t('Доступ временно поставлен на паузу владельцем.')}{' '}
            {isRefused && t('Черновик сохранён.')}
          </p>
          {isOwnPause && (
            <Button size="sm" data-r19-resume="" onClick={resume}>
              {t('Продолжить')}
            </Button>
          )}
        </div>
      )}
      {hasResumed && (
        <div className="r19-dock r19-dock--quiet" role="status">
          <p>{t('Бот снова отвечает.')}</p>
        </div>
      )}
      {showsCreator && (
        <div className="r19-dock r19-dock--creator" data-r19-creator-loop="">
          <p>{t('Понравился результат? Соберите своего бота из открытого шаблона за 2 минуты')}</p>
          <Button
            size="sm"
            data-r19-creator-create=""
            onClick={() => onCreateBot(lease.templateId ?? undefined)}
          >
            {t('Создать бота')}
          </Button>
          <IconButton
            label={t('Закрыть')}
            data-r19-creator-dismiss=""
            onClick={() => isCreatorHintDismissed.set(true)}
          >
            <X />
          </IconButton>
        </div>
      )}
      {low && (
        <Button
          size="sm"
          className="r19-dock-pill"
          data-r19-budget-pill=""
          data-seq85-unit={low.unit}
          onClick={onOpenBotSettings}
        >
          {formatRemaining()}
        </Button>
      )}
    </div>
  );
}
