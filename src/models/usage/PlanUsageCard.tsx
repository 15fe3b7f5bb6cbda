/*
 * Shows what the subscription providers report about their own limits. Usage, error and loading
 * flag live in the settings store, and mounting the card asks the store to load them. The card
 * combines usage and error: with neither it shows a spinner, with only an error a retry, and with
 * both the older data below a warning. Each account then gets two meters.
 */
import { useEffect } from 'react';
import type { PlanUsageAccount } from '../../engine/records/providerTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PlanWindowMeter } from './PlanWindowMeter';
import { planUsageErrorText } from './resetTexts';

/**
 * An account with an error still shows its two windows, because the provider may have reported
 * part of the data. PlanWindowMeter handles a missing window itself.
 */
function Account({ account }: { account: PlanUsageAccount }) {
  const { t } = useI18n();
  // Driver and plan are joined below without the empty ones. With driver `a` and plan `b` the line
  // is `a · b`, with only the driver it is `a`, and with neither the general subscription text
  // appears.
  const { name, driver, plan, error, fiveHour, weekly } = account;
  return (
    <li className="plan-account">
      <div className="plan-account__head">
        <div>
          <strong>{name}</strong>
          <small>{[driver, plan].filter(Boolean).join(' · ') || t('Подписка на ИИ')}</small>
        </div>
        <Pill tone={error ? 'warning' : 'muted'}>
          {error ? t('Данные неполные') : t('По данным провайдера')}
        </Pill>
      </div>
      {error && <small>{planUsageErrorText(error)}</small>}
      <div className="plan-account__windows">
        <PlanWindowMeter label={t('5 часов')} window={fiveHour} />
        <PlanWindowMeter label={t('Неделя')} window={weekly} />
      </div>
    </li>
  );
}

/** The five-hour and weekly limits of all subscriptions, as reported by their providers. */
export function PlanUsageCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // Usage and error are separate values and can both be set. An error therefore does not remove
  // the accounts from the screen.
  const usage = useStore(settingsStore, (state) => state.planUsage);
  const error = useStore(settingsStore, (state) => state.planError);
  const isLoading = useStore(settingsStore, (state) => state.planLoading);
  // Retrying passes false, just like the load on mount. Only the refresh button passes true.
  const load = () => settingsStore.loadPlanUsage(false);
  // `void` makes the effect return undefined. Without it React would get the result of the load
  // where it expects a cleanup function.
  useEffect(() => void settingsStore.loadPlanUsage(false), [settingsStore]);

  // Stays null without usage. Both places that print it are rendered only when usage exists.
  const checkedAt = usage && formatDateTime(usage.checkedAt);
  return (
    <section className="settings-card plan-usage-card">
      <header className="settings-card__head usage-head">
        <span className="eyebrow">{t('Лимиты провайдеров')}</span>
        <h3>{t('Лимиты подписок')}</h3>
        <RefreshButton
          label={t('Обновить у провайдеров')}
          disabled={isLoading}
          isLoading={isLoading}
          onRefresh={() => settingsStore.loadPlanUsage(true)}
        />
      </header>
      <p>
        {t(
          'Лимиты на пять часов и на неделю сообщают сами подписки на ИИ, а не журнал токенов Tolva.',
        )}
      </p>
      {!usage && error && (
        <UnavailableState
          title={t('Лимиты подписок недоступны')}
          description={error}
          onRetry={load}
          busy={isLoading}
        />
      )}
      {!usage && !error && <Spinner label={t('Загружаем лимиты подписок')} />}
      {usage && error && (
        <p role="alert">
          {error} {t('Показаны прежние данные от')} {checkedAt}.
        </p>
      )}
      {usage?.accounts.length === 0 && (
        <EmptyState
          compact
          title={t('Подписок не найдено')}
          description={t('Лимиты API и журнал расходов ниже работают отдельно.')}
        />
      )}
      {usage && usage.accounts.length > 0 && (
        <ul className="plan-accounts">
          {usage.accounts.map((account) => (
            <Account key={account.id} account={account} />
          ))}
        </ul>
      )}
      {usage && (
        <small>
          {t('Получено')} {checkedAt}
          {t('. Автоматического обновления у провайдеров нет.')}
        </small>
      )}
    </section>
  );
}
