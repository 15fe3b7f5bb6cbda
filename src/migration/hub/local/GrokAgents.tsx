/*
 * Shows what the settings store currently knows about Grok agents on the engine's computer. An
 * error replaces the whole body with a retry; otherwise the detected exports come first, then
 * either the choices for the agents or an empty state. Nothing is copied into local state here, so
 * a retry just asks the store to detect again and the new values arrive through the subscription.
 * The action is passed through to the choices and is not used for the retry, whose progress comes
 * from the store's own loading flag.
 */
import type { GrokLook } from '../../../engine/endpoints/setupImport';
import { formatDateAndTime } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { EmptyState } from '../../../shell/kit/EmptyState';
import { Pill } from '../../../shell/kit/Pill';
import { UnavailableState } from '../../../shell/kit/UnavailableState';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { GrokChoices } from './GrokChoices';
import type { LocalAction } from './useLocalAction';

/** Lists the Grok Bot agents that were found on this computer. */
export function GrokAgents({ action }: { action: LocalAction }) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const { grok, grokError, importLoading } = useStore(settingsStore, (all) => all);
  // Without a lookup result this is an empty list, so the header counts 0 and the empty state
  // appears instead of a crash.
  const names = grok?.bots ?? [];
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('mig.p_grok')}</span>
        <h3>{t('Найденные агенты и материалы')}</h3>
        <Pill>
          {grokError ? t('Нет доступа') : t('{value0} агентов', { value0: names.length })}
        </Pill>
      </header>
      <p>
        {t(
          'Имена получены локальным поиском, секреты скрыты на сервере. Содержимое экспорта в браузер не загружается.',
        )}
      </p>
      {grokError ? (
        <UnavailableState
          title={t('Grok Bot доступен только локально')}
          description={grokError}
          onRetry={() => void settingsStore.detectImports()}
          busy={importLoading}
        />
      ) : (
        <>
          <DetectedExports files={grok?.files ?? []} />
          {names.length > 0 ? (
            <GrokChoices names={names} action={action} />
          ) : (
            <EmptyState
              compact
              title={t('Боты Grok не найдены')}
              description={t('Создать агента можно только по действительно найденной записи.')}
            />
          )}
        </>
      )}
    </section>
  );
}

/**
 * Purely informative: the rows have no controls. They are keyed by file name, so names must be
 * unique within one result.
 */
function DetectedExports({ files }: Pick<GrokLook, 'files'>) {
  const { t } = useI18n();
  // This return has to stay below the hook, because React needs the same hooks to run on each
  // render.
  if (files.length === 0) return <p>{t('Локальных файлов экспорта не найдено.')}</p>;
  return (
    <div>
      <h4>{t('Найденные экспорты')}</h4>
      <ul>
        {files.map(({ name, modifiedAt }) => (
          <li key={name}>
            {name} <small>{formatDateAndTime(modifiedAt)}</small>
          </li>
        ))}
      </ul>
      <small>
        {t(
          'Файлы не импортируются сами: сначала создайте агента, затем отдельно перенесите его историю или материалы.',
        )}
      </small>
    </div>
  );
}
