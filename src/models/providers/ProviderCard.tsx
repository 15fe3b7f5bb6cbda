/*
 * Shows the provider list with its loading, error and empty states, and the buttons for adding or
 * rechecking. The instances come from the engine store, are sorted once, and are then split into
 * the rows that can be opened here and those that need the desktop app. The advanced flag decides
 * whether the whole sorted list or only the main providers feed the rows. Dialogs and the check
 * itself belong to the parent, which is reached through the callbacks.
 */
import { Plus } from 'lucide-react';
import { offersSubscriptions } from '../../engine/records/isInstanceReady';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { isInstanceReady } from '../instances';
import { DesktopOnlyList } from './DesktopOnly';
import { getConnectedProviders, getMainProviders, sortProviders } from './filterProviders';
import { getModelPickerLocation } from './modelPickerLocation';
import { ProviderList } from './ProviderList';
import { isCloudSurface, isUnsupportedAgent } from './surface';

/**
 * The parent owns the check: isChecking disables the recheck button and marks the error state as
 * busy, so it has to stay true until onCheck has finished.
 */
interface ProviderCardProps {
  advanced: boolean;
  isChecking: boolean;
  onCheck: () => void;
  onOpen: (instance: ProviderInstance) => void;
  onAddServer: () => void;
  onAddAccount: () => void;
}

/** The list of providers, with the buttons that add an account or a server. */
export function ProviderCard(props: ProviderCardProps) {
  const { advanced, isChecking, onCheck, onOpen, onAddServer, onAddAccount } = props;
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const isLoading = useStore(engine, (state) => state.loading);
  const loadError = useStore(engine, (state) => state.sectionErrors.instances);
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  // Being offline takes precedence over an error of the instances section, so the user reads about
  // the connection first.
  const errorText = isOffline
    ? t('Не удаётся связаться с Tolva. Проверьте соединение и повторите.')
    : loadError;
  const sorted = sortProviders(instances);
  // All three conditions must hold: an unsupported agent that is already ready stays in the normal
  // list, even on the cloud surface.
  const needsDesktopApp = (one: ProviderInstance) =>
    isCloudSurface() && isUnsupportedAgent(one) && !isInstanceReady(one);
  // Both sources keep the sorted order as their input. The footer compares the two lengths: with
  // 12 sorted and 5 candidates it reports 12 and points to the advanced mode, and with equal
  // lengths it stays silent.
  const candidates = advanced ? sorted : getMainProviders(sorted);
  const shown = candidates.filter((one) => !needsDesktopApp(one));
  // Taken from the full sorted list, not from the candidates, so a provider that needs the desktop
  // app is mentioned in the basic mode even if it is not a main one.
  const desktopOnly = sorted.filter(needsDesktopApp);

  // The order of the checks matters. An error hides rows that are already known, because they may
  // be out of date. Rows come before the spinner, so a reload does not blank a filled list. The
  // empty state is reached only when there is no error, no row and no loading in progress.
  const body = () => {
    if (errorText) {
      return <UnavailableState description={errorText} onRetry={onCheck} busy={isChecking} />;
    }
    if (shown.length > 0) return <ProviderList instances={shown} onOpen={onOpen} />;
    if (isLoading) return <Spinner label={t('Загружаем подключения')} />;
    return (
      <EmptyState
        compact
        title={t('Провайдеров не найдено')}
        description={t('Подключений пока нет.')}
      />
    );
  };
  return (
    <section className="surface-card settings-card provider-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Провайдеры')}</span>
        <h3>{t('Подписки и модели')}</h3>
      </header>
      <p>
        {t(
          '«Готово» — только после подтверждённого входа. Модель выбирается прямо {value0} или в карточке бота.',
          { value0: getModelPickerLocation() },
        )}
      </p>
      <div className="settings-card__actions">
        {offersSubscriptions(instances) && (
          <Button data-add-account="" onClick={onAddAccount}>
            {t('Добавить аккаунт')}
          </Button>
        )}
        <Button data-add-server="" onClick={onAddServer}>
          <Plus aria-hidden="true" />
          {t('Добавить сервер / API')}
        </Button>
        <Button disabled={isChecking} onClick={onCheck}>
          {isChecking && <Spinner />}
          {t('Проверить снова')}
        </Button>
      </div>
      {body()}
      {desktopOnly.length > 0 && <DesktopOnlyList instances={desktopOnly} />}
      {!advanced && sorted.length > candidates.length && (
        <p>
          {t('Здесь только основные. Всего провайдеров:')} {sorted.length}{' '}
          {t('— все видны в продвинутом режиме.')}
        </p>
      )}
      {advanced && (
        <p>
          {t('Всего записей:')} {sorted.length} · {t('Подключено:')}{' '}
          {getConnectedProviders(sorted).length}
        </p>
      )}
    </section>
  );
}
