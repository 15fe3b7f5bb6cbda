/*
 * Puts the two ways to get a helper model into one card: choosing a service, and connecting a
 * Cloudflare account. Both forms are drawn from the configuration that the card hands to its child
 * function, and the second is marked as connected while the provider is workersai.
 */
import { Sparkles } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { ConfigCard } from '../ConfigCard';
import { HelperServiceForm } from './HelperServiceForm';
import { WorkersAiForm } from './WorkersAiForm';

/** Connects the helper model: a fast model that makes small decisions for the bots. */
export function HelperModelsCard() {
  const { t } = useI18n();
  return (
    <ConfigCard
      topic="helpers"
      eyebrow={t('Помощники')}
      heading={t('Быстрые модели для служебных решений')}
      icon={<Sparkles aria-hidden="true" />}
      about={t('Они помогают с выбором бота и оценкой сложности, не заменяя основную модель бота.')}
      loadingText={t('Загружаем настройки помощников')}
    >
      {(config) => (
        <>
          <HelperServiceForm config={config} />
          <WorkersAiForm isConnected={config.decider.provider === 'workersai'} />
        </>
      )}
    </ConfigCard>
  );
}
