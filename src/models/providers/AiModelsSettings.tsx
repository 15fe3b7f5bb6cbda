import { Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { checkInstance } from '../../engine/endpoints/providers';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import type { SettingsPageProps } from '../../shell/screens/settingsPages';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AddServerDialog } from './AddServerDialog';
import { applyConnectedProvider } from './applyConnectedProvider';
import { mainProviders, sortProviders } from './chooseProviders';
import { KeyForm } from './KeyForm';
import { API_KEY_SECTIONS, instanceIdOfKeySection } from './keySections';
import { ProviderDialog } from './ProviderDialog';
import { ProviderList } from './ProviderList';
import './providers.css';

type KeySection = (typeof API_KEY_SECTIONS)[number];

/** What the bots can think with: every provider that the engine knows, and the ways to add one. */
export function AiModelsSettings({ advanced }: SettingsPageProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const loadError = useStore(engine, (state) => state.sectionErrors.instances);
  const [openId, setOpenId] = useState<string | null>(null);
  const [keySection, setKeySection] = useState<KeySection | null>(null);
  const [isAdding, setAdding] = useState(false);
  const [isChecking, setChecking] = useState(false);
  useEffect(() => void settingsStore.loadConfig(), [settingsStore]);

  const sorted = sortProviders(instances);
  const shown = advanced ? sorted : mainProviders(sorted);
  const opened = instances.find(({ instanceId }) => instanceId === openId);
  const checkAgain = async () => {
    setChecking(true);
    await Promise.all([engine.refreshInstances(), settingsStore.loadConfig()]);
    setChecking(false);
  };

  return (
    <div role="tabpanel" className="settings-panel" aria-label={t('ИИ и модели')}>
      <section className="settings-card provider-card">
        <header className="settings-card__head">
          <span className="eyebrow">{t('Провайдеры')}</span>
          <h3>{t('Подписки и модели')}</h3>
        </header>
        <p>
          {t(
            '«Готово» — только после подтверждённого входа. Модель выбирается прямо в заголовке чата или в карточке бота.',
          )}
        </p>
        <div className="settings-card__actions">
          <Button variant="primary" data-add-server="" onClick={() => setAdding(true)}>
            <Plus aria-hidden="true" />
            {t('Добавить сервер / API')}
          </Button>
          <Button disabled={isChecking} onClick={checkAgain}>
            {isChecking && <Spinner />}
            {t('Проверить снова')}
          </Button>
        </div>
        {loadError ? (
          <UnavailableState description={loadError} onRetry={checkAgain} busy={isChecking} />
        ) : shown.length === 0 ? (
          <EmptyState
            compact
            title={t('Провайдеров не найдено')}
            description={t('Движок не вернул записей. Выдуманных подключений здесь нет.')}
          />
        ) : (
          <ProviderList instances={shown} onOpen={({ instanceId }) => setOpenId(instanceId)} />
        )}
        {sorted.length > shown.length && (
          <p>
            {t('Простой режим показывает основные записи. Все')} {sorted.length}{' '}
            {t('провайдеров доступны в продвинутом режиме.')}
          </p>
        )}
      </section>
      {advanced && <KeyGrid onOpen={setKeySection} />}
      {opened && <ProviderDialog instance={opened} onClose={() => setOpenId(null)} />}
      {isAdding && <AddServerDialog onClose={() => setAdding(false)} />}
      {keySection && <KeyDialog section={keySection} onClose={() => setKeySection(null)} />}
    </div>
  );
}

function KeyGrid({ onOpen }: { onOpen: (section: KeySection) => void }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const supported = API_KEY_SECTIONS.filter(([id]) =>
    instances.some(({ instanceId }) => instanceId === instanceIdOfKeySection(id)),
  );
  const keys = useStore(settingsStore, (state) => state.config?.keys);
  const error = useStore(settingsStore, (state) => state.configError);
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Другой способ')}</span>
        <h3>{t('Подключение по API-ключу')}</h3>
      </header>
      <p>
        {t(
          'Это разделы конфигурации, которые поддерживает движок, а не выдуманные аккаунты. Статус говорит только о том, что ключ сохранён; сам ключ не показывается.',
        )}
      </p>
      {error ? (
        <UnavailableState description={error} onRetry={settingsStore.loadConfig} />
      ) : (
        <ul className="rows rows--plain">
          {supported.map((section) => {
            const [id, label] = section;
            const hasKey = keys?.[id]?.configured ?? false;
            const verb = hasKey ? t('Заменить') : t('Добавить');
            return (
              <Row
                as="li"
                key={id}
                title={<strong>{label}</strong>}
                note={hasKey ? t('Ключ сохранён') : t('Ключ не добавлен')}
                actions={
                  <Button
                    variant="ghost"
                    size="sm"
                    aria-label={`${verb}: ${label}`}
                    onClick={() => onOpen(section)}
                  >
                    {verb}
                  </Button>
                }
              />
            );
          })}
        </ul>
      )}
    </section>
  );
}

function KeyDialog({ section, onClose }: { section: KeySection; onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [id, label] = section;
  const finish = async () => {
    const instanceId = instanceIdOfKeySection(id);
    const isKnown = engine.get().instances.some((one) => one.instanceId === instanceId);
    if (isKnown) {
      await checkInstance(engine.api, instanceId);
      await applyConnectedProvider(engine, instanceId, label);
    } else engine.setNotice(t('{value0}: ключ сохранён', { value0: label }));
    onClose();
  };
  return (
    <AppModal
      eyebrow={t('API-ключ')}
      title={label}
      className="provider-dialog"
      onClose={() => {
        void engine.refreshInstances();
        onClose();
      }}
    >
      <p>
        {t(
          'Ключ уходит прямо в ваш движок. Он не возвращается в браузер, а после сохранения виден только статус «Ключ сохранён».',
        )}
      </p>
      <KeyForm section={id} submit={t('Сохранить ключ')} onSaved={finish} />
    </AppModal>
  );
}
