/*
 * Shows what one bot remembers: its main text and the list of its topic notes, with no way to edit
 * them. The bot id is worked out from the user's choice, the workspace selection and the bot list,
 * and that id drives the query whose answer fills the panel. Choosing another bot changes the id
 * and so starts another read, while the refresh button and the retry both repeat the current one.
 * The choice lives in this component, so it is forgotten on unmounting and does not change the bot
 * selected in the workspace.
 */
import { Brain, FileText } from 'lucide-react';
import { useId, useState } from 'react';
import { MessageMarkdown } from '../../content/markdown/MessageMarkdown';
import { type BotMemory, getMemory } from '../../engine/endpoints/memory';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import { EmptyState } from '../../shell/kit/EmptyState';
import { PageTitle } from '../../shell/kit/PageTitle';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row, RowTime } from '../../shell/kit/Row';
import { SelectBox } from '../../shell/kit/SelectBox';
import { Spinner } from '../../shell/kit/Spinner';
import { useQuery } from '../../shell/kit/useQuery';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './memory.css';

/** A read-only view of a bot's memory. */
export function MemoryOverview() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selectedBot?.id);
  const [chosenId, setChosenId] = useState<string | null>(null);
  // The user's own choice wins over the bot selected in the workspace, and the first bot of the
  // list is the last resort. With bots `a` and `b` and `a` selected, the box starts at `a`. After
  // `b` is chosen, it stays at `b` even if the workspace selects another bot. With no bots at all
  // the id is empty.
  const botId = chosenId ?? selectedId ?? bots[0]?.id ?? '';
  // An empty id answers null without calling the engine, so the panel can ask the user to choose
  // an assistant instead of showing a failed request.
  const {
    answer: memory,
    error,
    isLoading,
    reload,
  } = useQuery(botId, async () => (botId ? getMemory(engine.api, botId) : null));
  // The spinner needs both a bot and a running query. Without a bot the view goes straight to the
  // invitation to choose one, and the refresh button is disabled too. Once there is a memory and
  // nothing is loading, `empty` is false and the records are the content.
  return (
    <Panel
      className="mem590-overview"
      head={{
        isSection: true,
        eyebrow: t('Контекст ассистента'),
        title: t('mv4.memory_row'),
        description: t(
          'Записи выбранного ассистента, только для чтения. Локальные пути и внутренние данные скрыты.',
        ),
        action: (
          <RefreshButton disabled={isLoading || !botId} isLoading={isLoading} onRefresh={reload} />
        ),
      }}
      tools={
        <div className="mem590-overview__tools">
          <label htmlFor="memory-bot">{t('Ассистент')}</label>
          <SelectBox
            id="memory-bot"
            value={botId}
            onChange={(event) => setChosenId(event.target.value)}
          >
            {bots.map((bot) => (
              <option key={bot.id} value={bot.id}>
                {getUniqueBotName(bot, bots)}
              </option>
            ))}
          </SelectBox>
          <Pill tone="muted">{t('Только чтение')}</Pill>
        </div>
      }
      error={error}
      onRetry={reload}
      empty={
        botId !== '' && isLoading ? (
          <div className="mem590-quiet">
            <Spinner label={t('Читаем память')} />
            <p>{t('Читаем записи Tolva…')}</p>
          </div>
        ) : (
          !memory && (
            <EmptyState
              icon={<Brain />}
              title={t('Выберите ассистента')}
              description={t('Здесь появятся его записи.')}
            />
          )
        )
      }
    >
      {memory && <MemoryRecords memory={memory} />}
    </Panel>
  );
}

/**
 * Falls back to an empty string when the time cannot be formatted, so that the result is a string
 * in each case.
 */
const formatNoteTime = (at: number) => formatDateTime(at) ?? '';

/**
 * An empty text and a cut text are checked separately, so both messages can appear together.
 * Topics are keyed by path, and only their name and time are shown.
 */
function MemoryRecords({ memory: { text, truncated, topics } }: { memory: BotMemory }) {
  const { t } = useI18n();
  const titleId = useId();
  return (
    <>
      <section className="mem590-card" aria-labelledby={titleId}>
        <h3 id={titleId}>{t('Основная память')}</h3>
        <p className="mem590-quiet">{t('Текст, который относится к этому ассистенту.')}</p>
        {text ? (
          <MessageMarkdown text={text} />
        ) : (
          <EmptyState
            compact
            icon={<FileText />}
            title={t('Записей пока нет')}
            description={t('Tolva ещё не сохранил основную заметку для этого ассистента.')}
          />
        )}
        {truncated && <p className="mem590-quiet">{t('Часть текста сюда не поместилась.')}</p>}
      </section>
      <PageTitle isSection eyebrow={t('Темы')} title={t('Связанные заметки')} />
      {topics.length === 0 ? (
        <p className="mem590-quiet">{t('Заметок по темам пока нет.')}</p>
      ) : (
        <ul className="rows">
          {topics.map(({ path, name, modifiedAt }) => (
            <Row
              key={path}
              as="li"
              title={<strong>{name}</strong>}
              aside={<RowTime at={modifiedAt} format={formatNoteTime} />}
            />
          ))}
        </ul>
      )}
    </>
  );
}
