/*
 * Shows the pages and files that bots have made, grouped by age, with a search, a kind filter and
 * a choice of bot. Only the choice of bot leads to a new request; search and kind filter the
 * answer already on the page. The rows are filtered, cut to the collapsed length and then grouped.
 * One set of file actions is shared by the rows, so the tab shows a single preview and a single
 * error for them.
 */
import { LibraryBig } from 'lucide-react';
import { useState } from 'react';
import { getAllLibrary } from '../../../../engine/endpoints/library';
import type { LibraryItem } from '../../../../engine/records/workspaceTypes';
import { useI18n } from '../../../../i18n/I18nProvider';
import { getUniqueBotName } from '../../../../shell/engineState/threads/duplicateBotNames';
import { EmptyState } from '../../../../shell/kit/EmptyState';
import { FormError } from '../../../../shell/kit/FormError';
import { Panel } from '../../../../shell/kit/Panel';
import { SearchField } from '../../../../shell/kit/SearchField';
import { SelectBox } from '../../../../shell/kit/SelectBox';
import { useQuery } from '../../../../shell/kit/useQuery';
import { useStore } from '../../../../shell/kit/useStore';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { ChoiceGroup } from '../../../avatar/studio/ChoiceGroup';
import { MoreToggle } from '../MoreToggle';
import { LibraryPreview } from './LibraryPreview';
import { LibraryRow } from './LibraryRow';
import { filterRows, groupRowsByAge, type LibraryKind } from './libraryRows';
import { useFileActions } from './useFileActions';
import './BotLibraryTab.css';

/**
 * Twelve rows fit without a toggle; the thirteenth brings it up.
 */
const collapsedCount = 12;
const kindLabels: Record<LibraryKind, string> = { all: 'Все', pages: 'Страницы', files: 'Файлы' };
/**
 * Object.keys returns plain strings, hence the cast. The order of the labels above is the order of
 * the tabs.
 */
const kindIds = Object.keys(kindLabels) as LibraryKind[];

export function BotLibraryTab() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const [search, setSearch] = useState('');
  const [kind, setKind] = useState<LibraryKind>('all');
  const [botId, setBotId] = useState('');
  // Stays as it is when the search, kind or bot changes, so an expanded list remains expanded for
  // the next results.
  const [isExpanded, setExpanded] = useState(false);
  // The bot id is the key of the query, so picking another bot fetches again. With no bot picked,
  // null is passed and the library of all bots is requested.
  const {
    answer: library,
    error,
    isLoading,
    reload,
  } = useQuery(botId, () => getAllLibrary(engine.api, botId || null));
  const files = useFileActions();

  // There is no library before the first answer, so the rows start empty.
  const rows = library ? filterRows(library, kind, search) : [];
  // Decides whether the empty state also explains what will appear here. With a filter set, it
  // only suggests changing the search or filter.
  const isUnfiltered = search.trim() === '' && kind === 'all' && botId === '';
  // Cuts before the grouping, so the limit counts rows over all groups together. With 10 recent
  // and 5 older rows, the collapsed list shows the 10 and the first 2 of the older ones.
  const shown = rows.slice(0, isExpanded ? undefined : collapsedCount);
  // Takes the first that exists: the bot name stored with the item, the name of the bot with its
  // id, the thread title, and at last the label of its kind. The bot can be missing from the list,
  // so the later steps are needed.
  const getOrigin = (item: LibraryItem) =>
    item.botName ??
    bots.find(({ id }) => id === item.botId)?.name ??
    item.threadTitle ??
    t(item.kind === 'page' ? kindLabels.pages : kindLabels.files);

  return (
    <Panel
      className="bot-library-463"
      tools={
        <div className="bot-library__tools">
          <SearchField label={t('Поиск в библиотеке')} value={search} onChange={setSearch} />
          <ChoiceGroup
            isTabList
            label={t('Библиотека')}
            items={kindIds}
            chosen={kind}
            onChoose={setKind}
            className="bot-profile-tabs"
            itemClass="bot-profile-tab"
            itemAttribute="data-bot-library-kind"
          >
            {(item) => t(kindLabels[item])}
          </ChoiceGroup>
          <label className="bot-library__owner">
            {t('Библиотека всех ботов')}
            <SelectBox value={botId} onChange={(event) => setBotId(event.target.value)}>
              <option value="">{t('Все боты')}</option>
              {bots.map((bot) => (
                <option key={bot.id} value={bot.id}>
                  {getUniqueBotName(bot, bots)}
                </option>
              ))}
            </SelectBox>
          </label>
        </div>
      }
      error={error}
      onRetry={reload}
      loading={isLoading && t('Загружаем файлы')}
      empty={
        rows.length === 0 && (
          <EmptyState
            compact
            icon={<LibraryBig />}
            title={t('Ничего не нашлось')}
            description={
              <>
                {isUnfiltered && (
                  <>
                    <span>{t('Здесь появятся страницы и файлы, которые сделают боты.')}</span>{' '}
                  </>
                )}
                <span>{t('Измените поиск или фильтр.')}</span>
              </>
            }
          />
        )
      }
    >
      {files.error && <FormError>{files.error}</FormError>}
      {groupRowsByAge(shown, Date.now()).map((group) => (
        <section key={group.title} className="library-group-463">
          <h3>{t(group.title)}</h3>
          <div className="rows">
            {group.rows.map((item) => (
              <LibraryRow key={item.id} item={item} origin={getOrigin(item)} files={files} />
            ))}
          </div>
        </section>
      ))}
      {rows.length > collapsedCount && <MoreToggle isOpen={isExpanded} onChange={setExpanded} />}
      {files.preview && <LibraryPreview preview={files.preview} onClose={files.closePreview} />}
    </Panel>
  );
}
