/*
 * Shows the selected bot's files in two lists: those sent in chats, and a folder tree for each
 * thread. `useBotFiles` loads both lists and counts refreshes, and that count joins the bot id in
 * the key given to `useFileActions`, so a refresh or a change of bot closes the open file. One
 * `list` object carries the expanded keys, the pending action and the callbacks down to the rows
 * of both lists. A click on a row goes through `open`, and its result comes back as `shown` or as
 * an error above the lists.
 */
import { Download, FolderOpen, X } from 'lucide-react';
import { useMemo, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import type { LibraryItem } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { IconButton } from '../../shell/kit/IconButton';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Skeleton } from '../../shell/kit/Skeleton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { FileRow, type FileRowsState, FileTree, FolderRow } from './FileRows';
import { useBotFiles } from './useBotFiles';
import { type OpenFile, useFileActions } from './useFileActions';
import './FilesTab.css';

/**
 * The parent owns the open file. This view only reports clicks, so closing it means clearing
 * `shown` in `useFileActions`.
 */
interface OpenFileViewProps {
  shown: OpenFile;
  onDownload: () => void;
  onClose: () => void;
}

/**
 * Picks the element by `url`, which is set for images only. For a text file it is an empty string,
 * so the `pre` is drawn, even when the text itself is empty.
 */
function OpenFileView({ shown: { file, url, text }, onDownload, onClose }: OpenFileViewProps) {
  const { t } = useI18n();
  return (
    <section className="files590-shown" data-files590-previewing={file.name}>
      <header>
        <strong title={file.name}>{file.name}</strong>
        <IconButton label={t('Скачать {value0}', { value0: file.name })} onClick={onDownload}>
          <Download aria-hidden="true" />
        </IconButton>
        <IconButton label={t('Закрыть просмотр')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      {url ? <img src={url} alt={file.name} /> : <pre data-files590-text="">{text}</pre>}
    </section>
  );
}

/** The files that the selected bot has sent in its chats, and those in its working folders. */
export function FilesTab() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const { isReady, isLoading, error, shared, folders, round, refresh } = useBotFiles(bot);
  // For a bot with the id `b1` the key goes from `b1 0` to `b1 1` on the first refresh, which
  // drops the preview and its error. The hook has to run without a bot too, hence `bot?.id`.
  const {
    pending,
    shown,
    error: openError,
    open,
    closeShown,
  } = useFileActions(`${bot?.id} ${round}`);
  // Holds the open keys of folder rows. Thread folders use `thread:` plus the thread id, so a
  // thread can't share a key with a path that lacks this prefix.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  // Finds the sent copy of a file by its path. When several sent files have the same path, the
  // last one in `shared` wins.
  const sharedByPath = useMemo(() => new Map(shared.map((file) => [file.path, file])), [shared]);

  // This return must stay below the hooks above, because React needs the same hooks in the same
  // order whether or not a bot is selected.
  if (!bot) return <EmptyState icon={<FolderOpen />} title={t('Выберите бота')} />;

  // Builds a new set instead of changing the old one, since React skips the render when the state
  // is the same object. With `a` and `b` open, toggling `a` leaves `b`, and toggling it again
  // gives `b`, `a`.
  const toggle = (key: string) =>
    setExpanded(
      (keys) => new Set(keys.has(key) ? [...keys].filter((one) => one !== key) : [...keys, key]),
    );

  const list: FileRowsState = {
    expanded,
    pending,
    open,
    toggle,
    // Only a file with a message can be downloaded. A file from a working folder has to borrow the
    // item that was sent with the same path, and the result is undefined if the bot never sent it.
    findShared: (file: LibraryItem) => (file.messageId ? file : sharedByPath.get(file.path)),
  };
  // A failed open or download hides a loading error. A refresh changes the key of
  // `useFileActions`, which clears the first, and `useBotFiles` clears the second when it loads
  // again.
  const problem = openError ?? error;

  // The skeleton appears only while nothing is loaded for this bot. During a refresh the old lists
  // stay in place and just the button shows progress. After a failed first load both lists are
  // drawn empty below the error.
  return (
    <RevealWhenLoaded className="files590">
      <header className="files590-head">
        <h2>{t('Файлы бота')}</h2>
        <RefreshButton
          isIconOnly
          data-files590-refresh=""
          label={t('Обновить файлы')}
          isLoading={isLoading}
          onRefresh={refresh}
        />
      </header>
      {problem && (
        <p className="form-error" role="alert" data-files590-error="">
          {problem}
        </p>
      )}
      {shown && (
        <OpenFileView
          shown={shown}
          onDownload={() => open('download', shown.file)}
          onClose={closeShown}
        />
      )}
      {isLoading && !isReady ? (
        <Skeleton label={t('Загружаем файлы')} />
      ) : (
        <>
          <section>
            <h3>
              {t('Отправлено в чат')} <small>{shared.length}</small>
            </h3>
            {shared.length > 0 ? (
              <ul>
                {shared.map((file) => (
                  <FileRow key={file.id} file={file} list={list} />
                ))}
              </ul>
            ) : (
              <p>{t('Бот ещё не присылал файлов.')}</p>
            )}
          </section>
          <section data-files590-folders="">
            <h3>
              {t('Рабочие папки')}{' '}
              <small>{folders.reduce((sum, { count }) => sum + count, 0)}</small>
            </h3>
            {folders.length > 0 ? (
              <ul>
                {folders.map(({ threadId, title, count, tree }) => (
                  <FolderRow
                    key={threadId}
                    openKey={`thread:${threadId}`}
                    name={title}
                    count={count}
                    dataAttributes={{ 'data-files590-thread': threadId }}
                    list={list}
                  >
                    <FileTree nodes={tree} depth={1} list={list} />
                  </FolderRow>
                ))}
              </ul>
            ) : (
              <p>{t('Рабочие папки пусты.')}</p>
            )}
            <p>
              {t(
                'Файлы, которые бот отправил в чат, можно открыть и скачать. Остальные видны списком — попросите бота прислать нужный.',
              )}
            </p>
          </section>
        </>
      )}
      <Button size="sm" onClick={() => emitPageEvent('tolva:open-workspace-files-590')}>
        {t('Все материалы бота')}
      </Button>
    </RevealWhenLoaded>
  );
}
