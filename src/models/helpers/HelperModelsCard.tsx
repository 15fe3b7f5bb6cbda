import { Sparkles } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { RunnerForm } from './RunnerForm';
import { WorkersAiForm } from './WorkersAiForm';

/** The fast model that makes small decisions beside the bots' own models. */
export function HelperModelsCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const error = useStore(settingsStore, (state) => state.configError);
  return (
    <AdvancedCard
      eyebrow={t('Помощники')}
      heading={t('Быстрые модели для служебных решений')}
      icon={<Sparkles aria-hidden="true" />}
      about={t('Они помогают с выбором бота и оценкой сложности, не заменяя основную модель бота.')}
    >
      {config ? (
        <>
          <RunnerForm config={config} />
          <WorkersAiForm isConnected={config.decider.provider === 'workersai'} />
        </>
      ) : error ? (
        <div data-r19g-config-error="helpers">
          <UnavailableState description={error} onRetry={settingsStore.loadConfig} />
        </div>
      ) : (
        <Spinner label={t('Загружаем настройки помощников')} />
      )}
    </AdvancedCard>
  );
}
