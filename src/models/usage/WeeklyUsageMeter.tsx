/*
 * Shows subscription usage as text with a bar, taken from the plan usage in the settings store. In
 * compact form with a current model, it first tries the window picked for that model and returns
 * early with it, or with a button if nothing is reported. In every other case it shows the highest
 * weekly usage of all accounts, after handling a failed load, a running load and data without a
 * percentage. The order of these checks matters, as each later one relies on the earlier ones
 * having returned.
 */
import type { ReactNode } from 'react';
import { resetTimeText } from '../../engine/resetTimeText';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type ActiveModelRef, highestWeeklyUsage, pickPlanWindow } from './planWindows';
import { UsageBar } from './UsageBar';
import './usage.css';

interface WeeklyUsageMeterProps {
  compact?: boolean;
  /**
   * The current model, or null if none is selected. If undefined, the meter shows the highest
   * weekly usage of all accounts.
   */
  active?: ActiveModelRef | null;
  /**
   * Called only by the button for a model without reported usage.
   */
  onOpenLimits?: () => void;
}

interface FrameProps {
  state: 'error' | 'loading' | 'absent' | 'ready';
  compact: boolean;
  children: ReactNode;
  /**
   * Further data attributes pass through to the element unchanged, so each state can expose its
   * own values.
   */
  [mark: `data-${string}`]: string | number;
}

const Frame = ({ state, compact, children, ...marks }: FrameProps) => (
  <div
    className={compact ? 'weekly-usage weekly-usage--compact' : 'weekly-usage'}
    data-weekly-state={state}
    {...marks}
  >
    {children}
  </div>
);

/** Shows how much of a subscription is used. It only reads the settings store and loads nothing. */
export function WeeklyUsageMeter({ compact = false, active, onOpenLimits }: WeeklyUsageMeterProps) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const usage = useStore(settingsStore, (state) => state.planUsage);
  const error = useStore(settingsStore, (state) => state.planError);
  const isLoading = useStore(settingsStore, (state) => state.planLoading);
  // Rounds only for display: 39.6 is shown as 40, while the bar keeps the exact width.
  const used = (percent: number) => t('использовано {value0}%', { value0: Math.round(percent) });
  const barLabel = (name: string, percent: number, reset: string) =>
    t('Недельный лимит {value0}: использовано {value1}%. {value2}', {
      value0: name,
      value1: Math.round(percent),
      value2: reset,
    });

  // Null also when the usage is not loaded yet, so a compact meter with a model falls through to
  // the error and loading states below. Outside compact form, `active` does not affect which
  // account is chosen.
  const pick = compact && active ? pickPlanWindow(usage, active) : null;
  if (pick?.kind === 'unreported') {
    return (
      <button
        type="button"
        className="weekly-usage weekly-usage--compact weekly-usage--unreported572"
        data-weekly-state="unreported"
        data-weekly-provider={pick.family}
        aria-label={t('{value0} · Лимит не сообщается провайдером. Открыть «Расходы и лимиты»', {
          value0: pick.label,
        })}
        onClick={onOpenLimits}
      >
        {pick.label} · {t('Лимит не сообщается')}
      </button>
    );
  }
  if (pick) {
    // The window may be the five-hour one, because the pick falls back to it when no matching
    // account reports a weekly value. The text therefore names the kind of window. The percentage
    // is the limited one, so a reported 120 is shown as 100.
    const { label, window, clamped, family } = pick;
    const reset = resetTimeText(pick.resetsAt);
    return (
      <Frame
        state="ready"
        compact
        data-weekly-provider={family}
        data-weekly-window={window}
        data-weekly-percent={Math.round(clamped)}
      >
        <p>
          <strong>{label}</strong> · {used(clamped)} · {reset} ·{' '}
          {window === 'weekly' ? t('Недельный лимит') : t('Лимит за 5 часов')}
        </p>
        <UsageBar percent={clamped} label={barLabel(label, clamped, reset)} />
      </Frame>
    );
  }

  const title = <strong>{t('Недельный лимит')}</strong>;
  // An error replaces the meter only if there is no data at all. After a failed refresh the old
  // values stay, and the full form adds a note with their time at the end. The compact form leaves
  // out the error text and the retry button.
  if (!usage && error) {
    return (
      <Frame state="error" compact={compact}>
        <p>
          {title} · {t('Данные недоступны')}
          {!compact && `: ${error}`}
        </p>
        {!compact && (
          <Button size="sm" disabled={isLoading} onClick={() => settingsStore.loadPlanUsage(false)}>
            {isLoading && <Spinner />}
            {t('Повторить')}
          </Button>
        )}
      </Frame>
    );
  }
  // Neither data nor an error means that no load has finished yet, even if none is running.
  if (!usage) {
    return (
      <Frame state="loading" compact={compact}>
        <p>{t('Загружаем недельный лимит…')}</p>
      </Frame>
    );
  }

  const highest = highestWeeklyUsage(usage);
  if (!highest) {
    // Separates two reasons for a missing percentage: an account has an available weekly window
    // without a usable number or reports an error, or there is nothing to report at all.
    const isUnreported = usage.accounts.some(({ weekly, error }) => weekly?.available || error);
    return (
      <Frame state="absent" compact={compact}>
        <p>
          {title} ·{' '}
          {isUnreported ? t('Провайдер не сообщил процент за неделю') : t('Данных пока нет')}
        </p>
      </Frame>
    );
  }
  const { account, clamped, accounts } = highest;
  const reset = resetTimeText(highest.resetsAt);
  // The account name is left out only if a single account reports weekly usage and the caller did
  // not pass `active`. With `active` set to null, the name and the note about the highest usage
  // both appear, because the value does not belong to a chosen model.
  const isOnlyAccount = compact && accounts === 1 && active === undefined;
  return (
    <Frame state="ready" compact={compact} data-weekly-percent={Math.round(clamped)}>
      <p>
        {title} · {used(clamped)} · {reset}
        {!isOnlyAccount && ` · ${account.name}`}
        {compact && active === null && (
          <span data-weekly-highest572=""> · {t('Макс. по подпискам')}</span>
        )}
      </p>
      <UsageBar percent={clamped} label={barLabel(account.name, clamped, reset)} />
      {!compact && error && (
        <small>
          {t('Показаны прежние данные от')} {formatDateTime(usage.checkedAt)}.
        </small>
      )}
    </Frame>
  );
}
