import { useState } from 'react';
import { formatMoment } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { EmptyState } from '../../../shell/kit/EmptyState';
import { Field } from '../../../shell/kit/Field';
import { Pill } from '../../../shell/kit/Pill';
import { UnavailableState } from '../../../shell/kit/UnavailableState';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { GrokAgentForm } from './GrokAgentForm';
import { type GrokPart, GrokTransfer } from './GrokTransfer';
import type { LocalAction } from './useLocalAction';

/** The agents of Grok Bot on the computer, each of which can be continued by a bot. */
export function GrokAgents({ action }: { action: LocalAction }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const { grok, grokError, connector, importLoading } = useStore(settingsStore, (all) => all);
  const bots = useStore(engine, (state) => state.bots);
  const [chosen, setChosen] = useState('');
  const [targetId, setTargetId] = useState('');
  const [isMaking, setMaking] = useState(false);
  const [part, setPart] = useState<GrokPart | null>(null);
  const names = grok?.bots ?? [];
  const source = names.includes(chosen) ? chosen : (names[0] ?? '');
  const isBusy = action.running !== null;
  const hasAssets = connector?.assets.some(({ bot }) => bot === source) ?? false;
  const choose = (name: string) => {
    setChosen(name);
    setMaking(false);
    setPart(null);
  };

  const files = grok?.files ?? [];
  const choices = (
    <>
      <div className="local-found">
        <Field label={t('Источник')}>
          {(control) => (
            <select
              {...control}
              className="text-input"
              disabled={isBusy}
              value={source}
              onChange={({ target }) => choose(target.value)}
            >
              {names.map((name) => (
                <option key={name}>{name}</option>
              ))}
            </select>
          )}
        </Field>
        <Field label={t('Агент Tolva для импорта')}>
          {(control) => (
            <select
              {...control}
              className="text-input"
              disabled={isBusy}
              value={targetId}
              onChange={({ target }) => {
                setTargetId(target.value);
                setPart(null);
              }}
            >
              <option value="">{t('Выберите агента')}</option>
              {bots.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </select>
          )}
        </Field>
      </div>
      <div className="settings-card__actions">
        <Button disabled={isBusy || !source} onClick={() => setMaking(true)}>
          {t('Подготовить агента Tolva')}
        </Button>
        <Button disabled={isBusy || !source || !targetId} onClick={() => setPart('history')}>
          {t('Перенести историю')}
        </Button>
        <Button
          disabled={isBusy || !source || !targetId || !hasAssets}
          onClick={() => setPart('assets')}
        >
          {t('Перенести материалы')}
        </Button>
      </div>
      {isMaking && (
        <GrokAgentForm
          key={source}
          source={source}
          action={action}
          onClose={() => setMaking(false)}
          onMade={setTargetId}
        />
      )}
      {part && (
        <GrokTransfer
          part={part}
          source={source}
          targetId={targetId}
          action={action}
          onClose={() => setPart(null)}
        />
      )}
    </>
  );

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
          {files.length === 0 && <p>{t('Локальных файлов экспорта не найдено.')}</p>}
          {files.length > 0 && (
            <div>
              <h4>{t('Найденные экспорты')}</h4>
              <ul>
                {files.map(({ name, modifiedAt }) => (
                  <li key={name}>
                    {name} <small>{formatMoment(modifiedAt)}</small>
                  </li>
                ))}
              </ul>
              <small>
                {t(
                  'Файлы не импортируются сами: сначала создайте агента, затем отдельно перенесите его историю или материалы.',
                )}
              </small>
            </div>
          )}
          {names.length > 0 ? (
            choices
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
