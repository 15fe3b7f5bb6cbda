/*
 * Lists the tables and saved results of the selected bot, with a preview of the one that is open.
 * `useBotData` is the single source of state: the lists call its `open`, which sets the item that
 * the preview then shows. Without a selected bot only a hint appears and no data is requested from
 * here.
 */
import { Database } from 'lucide-react';
import type { ResultCard } from '../../engine/endpoints/botData';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { DataPreview } from './DataPreview';
import { type BotData, useBotData } from './useBotData';
import './DataTab.css';

/** The tables and saved results of the selected bot. */
export function DataTab() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  // The key makes React mount a new view for another bot, so the open item and page of the
  // previous bot are not carried over.
  if (botId) return <BotDataView key={botId} botId={botId} />;
  return (
    <div className="data-r12 data-r12--none" data-data-r12="no-bot">
      <Database aria-hidden="true" />
      <p>{t('Выберите бота, чтобы увидеть его данные.')}</p>
    </div>
  );
}

function BotDataView({ botId }: { botId: string }) {
  const { t } = useI18n();
  const data = useBotData(botId);
  // The error and the lists are independent: an error can stand above lists that are still shown.
  // Until there is an overview, the spinner takes their place. Any running action, not just a
  // reload, disables the refresh button.
  const { overview, busy, error } = data;
  return (
    <div className="data-r12" data-data-r12="">
      <header className="data-r12-head">
        <h2>{t('Данные бота')}</h2>
        <RefreshButton
          isIconOnly
          disabled={busy !== null}
          isLoading={busy === 'overview'}
          onRefresh={data.refresh}
        />
      </header>
      {error && (
        <p className="form-error" role="alert">
          {error}
        </p>
      )}
      {overview ? <DataLists data={data} overview={overview} /> : <Spinner />}
      {data.item && <DataPreview data={data} item={data.item} />}
    </div>
  );
}

/**
 * Status is checked before kind, so a chart that is still running reads as running and not as a
 * chart. The row count is the last resort, and counts as 0 when it is absent.
 */
function formatCardNote({ kind, status, rowCount = 0 }: ResultCard): string {
  if (status === 'running') return translate('выполняется…');
  if (status === 'failed') return translate('ошибка');
  if (kind === 'chart') return translate('диаграмма');
  if (kind === 'text') return translate('текст');
  return translate('{value0} стр.', { value0: rowCount });
}

interface DataListsProps {
  data: BotData;
  overview: NonNullable<BotData['overview']>;
}

function DataLists({ data: { item, open }, overview: { tables, cards } }: DataListsProps) {
  const { t } = useI18n();
  // Targets are created anew on each render, so comparing references would never match. Comparing
  // the JSON works because each target has a single key, and that key also keeps a table apart
  // from a card with the same text. With nothing open the left side is undefined, which equals no
  // target.
  const isOpen = (target: object) => JSON.stringify(item?.target) === JSON.stringify(target);
  return (
    <>
      <section>
        <h3>
          {t('Таблицы')} <small>{tables.length}</small>
        </h3>
        {tables.length === 0 && <p>{t('Таблиц пока нет.')}</p>}
        {tables.map(({ name, rows, columns }) => {
          const target = { table: name };
          return (
            <Row
              key={name}
              isSelected={isOpen(target)}
              press={{
                // No offset is given, so a press opens the item at its first page, even if it is
                // already open further on.
                onClick: () => open({ title: name, target }),
              }}
              title={name}
              end={
                <small>
                  {t('{value0} стр. · {value1} кол.', { value0: rows, value1: columns })}
                </small>
              }
            />
          );
        })}
      </section>
      <section>
        <h3>
          {t('Сохранённые результаты')} <small>{cards.length}</small>
        </h3>
        {cards.length === 0 && <p>{t('Сохранённых результатов нет.')}</p>}
        {cards.map((card) => {
          const target = { cardId: card.id };
          return (
            <Row
              key={card.id}
              isSelected={isOpen(target)}
              press={{
                // Only finished results that are not plain text can be opened, charts included. A
                // card's error becomes the tooltip, which explains a row that failed.
                onClick: () => open({ title: card.title, target }),
                disabled: card.status !== 'ready' || card.kind === 'text',
                title: card.error,
              }}
              title={card.title}
              end={<small>{formatCardNote(card)}</small>}
            />
          );
        })}
      </section>
    </>
  );
}
