/*
 * Renders a card with one row per assignment and an empty state when there are none. The rows come
 * from the parent, while the bot names are looked up in the engine's store by id.
 */
import { Cloud, Monitor } from 'lucide-react';
import type { ComputerRow } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/**
 * These kinds get the cloud icon. Any other kind, including an unknown one, gets the monitor.
 */
const remoteKinds = ['cloud', 'vps', 'vm'];

/** Lists where each bot is currently working. */
export function ComputerAssignments({ rows }: { rows: ComputerRow[] }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Фактические назначения')}</span>
        <h3>{t('Компьютеры ботов')}</h3>
      </header>
      {rows.length === 0 && (
        <EmptyState
          compact
          icon={<Monitor />}
          title={t('Отдельных назначений нет')}
          description={t(
            'Tolva сам выбирает, где работать. Новый компьютер добавляется по коду подключения или в настройках сервера.',
          )}
        />
      )}
      <ul className="rows">
        {rows.map(({ botId, threadId, kind, name, state }) => {
          // The bot can be absent from the store, so the title falls back to a general word for
          // it. The computer part falls back in the same way from `name` to `kind`.
          const bot = bots.find(({ id }) => id === botId);
          const Icon = remoteKinds.includes(kind) ? Cloud : Monitor;
          const threadLabel = threadId ? t('Отдельный диалог') : t('Основной диалог');
          // The key joins both ids, because one bot can have a row for its main conversation and
          // more for separate ones.
          return (
            <Row
              key={`${botId} ${threadId}`}
              as="li"
              mark={<Icon aria-hidden="true" />}
              title={<strong>{`${bot?.name ?? t('Бот')} · ${name ?? kind}`}</strong>}
              aside={
                state === 'ready' ? <Pill tone="success">{t('Готов')}</Pill> : <Pill>{state}</Pill>
              }
              note={`${threadLabel} · ${state}`}
            />
          );
        })}
      </ul>
    </section>
  );
}
