/*
 * Draws the settings card for the free allowance: a usage meter with the remaining counts, or a
 * sentence that says why there is nothing to count. `useStarterAccess` supplies the status and
 * decides whether the card appears at all, while the general limits in the small print come from
 * `useStarterLimits`. `hasMessageLimit` is the switch between the two bodies, and it also narrows
 * the status to the type that `Meter` needs.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { useStarterLimits } from './limits';
import { hasMessageLimit, type StarterAllowance, usedPercent } from './status';
import { useStarterAccess } from './useStarterAccess';
import './StarterMeterCard.css';

/**
 * Expects a status that passed `hasMessageLimit`, because the texts and the `aria` range are built
 * from its limit. If no percentage can be computed, the bar is drawn full.
 */
function Meter({ status }: { status: StarterAllowance }) {
  const { t } = useI18n();
  const { used, limit, remaining, dailyLimit, dailyRemaining } = status;
  // Builds the "x of y" text for both rows, so the total and the daily count share one
  // translation.
  const of = (value0: number, value1: number) => t('{value0} из {value1}', { value0, value1 });
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: browsers draw a `meter` element in their own colours */}
      <span
        className="starter-usage831__meter"
        role="meter"
        aria-valuemin={0}
        aria-valuemax={limit}
        aria-valuenow={used}
        aria-label={t('Использовано {value0} из {value1}', { value0: used, value1: limit })}
      >
        <span style={{ width: `${usedPercent(status) ?? 100}%` }} />
      </span>
      <dl className="starter-usage831__rows">
        <div>
          <dt>{t('Осталось')}</dt>
          <dd data-starter-usage-remaining={remaining}>{of(remaining, limit)}</dd>
        </div>
        <div>
          <dt>{t('starter88p1.today_left')}</dt>
          <dd data-starter-usage-daily={dailyRemaining}>{of(dailyRemaining, dailyLimit)}</dd>
        </div>
        <div>
          <dt>{t('Списано')}</dt>
          <dd>$0.00</dd>
        </div>
      </dl>
    </>
  );
}

/** Shows how many free messages are used. Hidden if the engine grants none. */
export function StarterMeterCard() {
  const { t } = useI18n();
  const { status, loading, isOffered } = useStarterAccess();
  const { anonLimit, accountLimit, dailyLimit } = useStarterLimits();
  // Stands after all hooks, because React requires the same hooks to run on every render, whether
  // or not the card is shown.
  if (!isOffered) return null;
  // Used only when there is no message limit. Loading is tested first, since a missing status
  // would otherwise be reported as an outage. After that, an available status without a limit
  // means that the user does not need the allowance, and a missing or unavailable one gives the
  // last text.
  const getUnavailableText = () => {
    if (loading) return t('Проверяем Starter…');
    return status?.available
      ? t('Starter не нужен: у вас свои модели или Full Package')
      : t('Starter сейчас недоступен · ваши модели (BYO) продолжают работать');
  };
  // Covers only the settled states. The attribute below puts `loading` ahead of it, while the
  // choice between meter and sentence depends on the status alone.
  const state = hasMessageLimit(status) ? 'active' : 'unavailable';
  return (
    <section
      className="settings-card surface-card starter-usage831"
      data-starter-usage831=""
      data-starter-usage-state={loading ? 'loading' : state}
    >
      <header className="settings-card__head">
        <span className="eyebrow">{t('Tolva Starter')}</span>
        <h3>{t('Бесплатные сообщения Tolva')}</h3>
      </header>
      {hasMessageLimit(status) ? (
        <Meter status={status} />
      ) : (
        <p data-starter-usage-unavailable="">{getUnavailableText()}</p>
      )}
      <p data-starter-scope88p1="">{t('starter88p1.scope')}</p>
      <small data-starter-usage-limits={`${anonLimit}/${accountLimit}/${dailyLimit}`}>
        {t('{value0} без ключа · {value1} после входа по почте · до {value2} в день · $0', {
          value0: anonLimit,
          value1: accountLimit,
          value2: dailyLimit,
        })}
      </small>
      <div className="starter-usage831__pills">
        <Pill tone="success">{t('Только чат')}</Pill>
        <Pill>{t('BYO всегда бесплатно')}</Pill>
      </div>
    </section>
  );
}
