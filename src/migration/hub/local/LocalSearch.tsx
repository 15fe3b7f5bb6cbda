/*
 * Starts a search of the engine's computer and lays out its results. The search writes to the
 * settings store, and this component picks the view from those values: a notice for browser mode,
 * an error, a hint before the first search, or the results. One action is shared by the setup,
 * agent and link sections, so their tasks exclude each other and their notice or error appears in
 * one place at the bottom. Results stay hidden until there is a detection, even if Grok data is
 * already in the store.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { EmptyState } from '../../../shell/kit/EmptyState';
import { FormError } from '../../../shell/kit/FormError';
import { Spinner } from '../../../shell/kit/Spinner';
import { UnavailableState } from '../../../shell/kit/UnavailableState';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { DetectedSetup } from './DetectedSetup';
import { GrokAgents } from './GrokAgents';
import { GrokLink } from './GrokLink';
import { useLocalAction } from './useLocalAction';
import './LocalSearch.css';

/** Searches the computer that runs the engine for agents, skills and MCP servers to import. */
export function LocalSearch() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const all = useStore(settingsStore, (values) => values);
  const { detection, grok, grokError, importError, importLoading, webOnly } = all;
  const action = useLocalAction();
  // Counts the searches started here and is part of the keys below. A first press turns "setup 0"
  // into "setup 1", so React discards the old section with its selections and mounts a new one.
  // The link section needs no such key, for it keeps no state of its own.
  const [searches, setSearches] = useState(0);
  const search = () => {
    // A notice or error from an earlier task would otherwise stand beside the new results.
    action.clear();
    setSearches(searches + 1);
    // Not awaited, since the outcome is read from the store: results, error and loading flag all
    // arrive through the subscription.
    void settingsStore.detectImports();
  };

  // This check follows the hooks because the mode can change after a search, and React requires
  // the same hooks in each render.
  if (webOnly) {
    return (
      <section className="settings-card">
        <header className="settings-card__head">
          <span className="eyebrow">{t('Доступен браузерный режим')}</span>
          <h3>{t('Локальный поиск на этом сервере отключён')}</h3>
        </header>
        <p>
          {t(
            'Это ожидаемое ограничение удалённой сессии, а не ошибка. Используйте форму выше: файл читается в браузере и отправляется только после просмотра.',
          )}
        </p>
      </section>
    );
  }
  // An earlier detection stays on screen while a new search runs or after it fails, as long as the
  // store keeps it.
  return (
    <>
      <section className="settings-card">
        <header className="settings-card__head">
          <span className="eyebrow">{t('Сначала только поиск')}</span>
          <h3>{t('Перенесите наработки в Tolva')}</h3>
        </header>
        <p>
          {t(
            'Сначала Tolva покажет, что нашлось на этом компьютере. Что импортировать, вы выбираете отдельно.',
          )}
        </p>
        <div className="settings-card__actions">
          <Button variant="primary" disabled={importLoading} onClick={search}>
            {importLoading && <Spinner />}
            {t(detection ? 'Проверить снова' : 'Найти на этом компьютере')}
          </Button>
        </div>
        {importError && (
          <UnavailableState
            title={t('В этой сессии поиск недоступен')}
            description={t(
              '{value0} На компьютере владельца откройте локальный Tolva и повторите.',
              { value0: importError },
            )}
            onRetry={search}
            busy={importLoading}
          />
        )}
        {!detection && !importError && !importLoading && (
          <EmptyState
            compact
            title={t('Поиск ещё не запускался')}
            description={t(
              'Нажмите «Найти на этом компьютере». Поиск ничего не меняет: перед импортом вы увидите список.',
            )}
          />
        )}
      </section>
      {detection && (
        <>
          <DetectedSetup key={`setup ${searches}`} detection={detection} action={action} />
          {(grok || grokError) && (
            <>
              <GrokAgents key={`agents ${searches}`} action={action} />
              <GrokLink action={action} />
            </>
          )}
        </>
      )}
      {action.error && <FormError key={action.error}>{action.error}</FormError>}
      {action.notice && <p role="status">{action.notice}</p>}
    </>
  );
}
