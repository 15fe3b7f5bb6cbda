/*
 * Lists library files with a search field, a choice between one bot and all bots, a storage meter
 * and a preview. useListedFiles() picks the source: the workspace store for the selected bot, or a
 * separate query for all bots. The page filters the listing by name on each render and passes the
 * result to the rows, whose clicks open the preview through the shared file actions. The meter
 * reads its numbers from the workspace store, which is why a reload in either mode also loads the
 * selected bot's files.
 */
import { FolderOpen } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { LibraryPreview } from '../../bots/manage/profile/library/LibraryPreview';
import { useFileActions } from '../../bots/manage/profile/library/useFileActions';
import { getAllLibrary } from '../../engine/endpoints/library';
import type { LibraryItem, LibraryListing } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { includesText } from '../../i18n/includesText';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { FormError } from '../kit/FormError';
import { Panel } from '../kit/Panel';
import { RefreshButton } from '../kit/RefreshButton';
import { SelectBox } from '../kit/SelectBox';
import { useQuery } from '../kit/useQuery';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { formatFileSize } from './formatFileSize';
import { LibraryFileRow } from './LibraryFileRow';

/**
 * Joins the four groups of a listing in a fixed order, pages first and files from folders last,
 * and keeps the files whose name contains the text. Nothing is sorted and duplicates stay. The
 * page uses the ids as keys for the joined list, so they must differ across the groups too.
 */
export function filterFiles(library: LibraryListing, filter: string): LibraryItem[] {
  const { pages, apps, files, folderFiles } = library;
  return [...pages, ...apps, ...files, ...folderFiles].filter(({ name }) =>
    includesText(name, filter),
  );
}

/** The files that the selected bot, or any bot, has created or received. */
export function FilesPage() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  // An empty id means that no bot is selected. The refresh button is then disabled, and load()
  // does nothing.
  const botId = bot?.id ?? '';
  // Lives only as long as the page, which starts with the selected bot each time it is mounted.
  const [showsAllBots, setShowsAllBots] = useState(false);
  const { library, error, isLoading, load } = useListedFiles(botId, showsAllBots);
  const [filter, setFilter] = useState('');
  // Opens previews and keeps their error. That error appears above the rows, apart from the error
  // of the list, so a failed preview does not hide the files.
  const actions = useFileActions();
  // Empty both before the listing has arrived and when no name matches. The page tells them apart
  // by the missing library, which sets the loading text.
  const files = library ? filterFiles(library, filter) : [];
  return (
    <Panel
      className="page-scroll files-skills-panel"
      head={{
        isSection: true,
        eyebrow: showsAllBots ? t('Все боты') : (bot?.name ?? t('Бот')),
        title: t('Файлы и вложения'),
        action: <RefreshButton disabled={!botId} isLoading={isLoading} onRefresh={load} />,
      }}
      tools={
        <>
          <StorageMeter />
          <div className="files-filters">
            <input
              type="search"
              className="text-input files-filter"
              value={filter}
              placeholder={t('Найти файл…')}
              aria-label={t('Найти файл')}
              onChange={(event) => setFilter(event.target.value)}
            />
            <SelectBox
              aria-label={t('Чьи файлы показать')}
              value={showsAllBots ? 'all' : 'one'}
              onChange={(event) => setShowsAllBots(event.target.value === 'all')}
            >
              <option value="one">{t('Только {value0}', { value0: bot?.name ?? t('Бот') })}</option>
              <option value="all">{t('Все боты')}</option>
            </SelectBox>
          </div>
        </>
      }
      error={error}
      onRetry={load}
      loading={!library && t('Загружаем файлы…')}
      empty={
        files.length === 0 && (
          <EmptyState
            icon={<FolderOpen />}
            title={t('Файлы не найдены')}
            description={
              <>
                <span>{t('Прикрепите файл плюсом в поле сообщения или измените фильтр.')}</span>{' '}
                <span>{t('Документы из другого ассистента лежат в «Навыках».')}</span>
              </>
            }
            action={
              !showsAllBots && (
                <Button onClick={() => setShowsAllBots(true)}>
                  {t('Показать файлы всех ботов')}
                </Button>
              )
            }
          />
        )
      }
    >
      {actions.error && <FormError>{actions.error}</FormError>}
      <div className="rows library-list">
        {files.map((file) => (
          <LibraryFileRow
            key={file.id}
            file={file}
            onPreview={(shown) => actions.open(shown, 'preview')}
          />
        ))}
      </div>
      {actions.preview && (
        <LibraryPreview preview={actions.preview} onClose={actions.closePreview} />
      )}
    </Panel>
  );
}

/** Shows how much of the storage is used that all bots share. */
function StorageMeter() {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const storage = useStore(workspaceStore, (state) => state.storage);
  // The size is unknown until the store has received it, and a meter at zero would be misleading.
  if (!storage) return null;
  const { usedBytes, maxBytes } = storage;
  // The share in percent, from 0 to 100. For example, 30 of 120 bytes give 25, and 150 of 100 give
  // 100, so the bar never leaves its frame. A limit of 0 gives 0 instead of a division by zero.
  // The numbers beside the bar are not limited in this way.
  const share = maxBytes > 0 ? Math.min(100, (usedBytes / maxBytes) * 100) : 0;
  return (
    <div className="storage-meter">
      <span>{t('Хранилище вложений')}</span>
      <strong>{`${formatFileSize(usedBytes)} / ${formatFileSize(maxBytes)}`}</strong>
      <span className="storage-meter__bar">
        <span style={{ width: `${share}%` }} />
      </span>
      <small>{t('Файлы всех ботов и снимки их экранов. Страницы и приложения не в счёт.')}</small>
    </div>
  );
}

/** Loads the files of the selected bot or of all bots. */
function useListedFiles(botId: string, showsAllBots: boolean) {
  // Hooks must run in the same order on each render, so both sources are set up here and the
  // choice between them follows at the end.
  const { engine, workspaceStore } = useWorkspace();
  const library = useStore(workspaceStore, (state) => state.library);
  const error = useStore(workspaceStore, (state) => state.libraryError);
  // Changes with the bot, which makes the effect below load the files of a newly selected bot.
  const load = useCallback(async () => {
    if (botId) await workspaceStore.loadLibrary(botId);
  }, [botId, workspaceStore]);
  // The void operator drops the promise, because React would take a returned value for the cleanup
  // function.
  useEffect(() => void load(), [load]);
  // The key changes with the choice. While one bot is shown the query answers null, so the listing
  // of all bots is requested only when someone asks for it.
  const all = useQuery(showsAllBots ? 'all' : '', async () =>
    showsAllBots ? getAllLibrary(engine.api) : null,
  );
  // This mode has no loading flag of its own. The page shows its loading text while the library is
  // missing.
  if (!showsAllBots) return { library, error, isLoading: false, load };
  const loadAll = () => {
    // Also loads the files of the selected bot again, because that response contains the size of
    // the storage.
    all.reload();
    // The caller can wait only for the files of the selected bot. The progress of the larger
    // listing shows through isLoading of the query.
    return load();
  };
  return { library: all.answer, error: all.error, isLoading: all.isLoading, load: loadAll };
}
