import { FolderOpen, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { LibraryPreview } from '../../bots/manage/profile/library/LibraryPreview';
import { useFileActions } from '../../bots/manage/profile/library/useFileActions';
import type { LibraryItem, LibraryListing } from '../../engine/records/workspaceTypes';
import { holdsText } from '../../i18n/holdsText';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { FormError } from '../kit/FormError';
import { Panel } from '../kit/Panel';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { formatFileSize } from './formatFileSize';
import { LibraryFileRow } from './LibraryFileRow';

export function findFiles(library: LibraryListing, filter: string): LibraryItem[] {
  const { pages, apps, files, folderFiles } = library;
  return [...pages, ...apps, ...files, ...folderFiles].filter(({ name }) =>
    holdsText(name, filter),
  );
}

function StorageMeter() {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const storage = useStore(workspaceStore, (state) => state.storage);
  if (!storage) return null;
  const { usedBytes, maxBytes } = storage;
  const share = maxBytes > 0 ? Math.min(100, (usedBytes / maxBytes) * 100) : 0;
  return (
    <div className="storage-meter">
      <span>{t('Хранилище вложений')}</span>
      <strong>{`${formatFileSize(usedBytes)} / ${formatFileSize(maxBytes)}`}</strong>
      <span className="storage-meter__bar">
        <span style={{ width: `${share}%` }} />
      </span>
    </div>
  );
}

/** What the selected bot has made or was given. */
export function FilesPage() {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const library = useStore(workspaceStore, (state) => state.library);
  const error = useStore(workspaceStore, (state) => state.libraryError);
  const [filter, setFilter] = useState('');
  const actions = useFileActions();
  const files = library ? findFiles(library, filter) : [];
  const botId = bot?.id ?? '';
  const load = () => {
    if (botId) workspaceStore.loadLibrary(botId);
  };
  useEffect(() => {
    if (botId) workspaceStore.loadLibrary(botId);
  }, [botId, workspaceStore]);
  return (
    <Panel
      className="page-scroll files-skills-panel"
      head={{
        isSection: true,
        eyebrow: bot?.name ?? t('Бот'),
        title: t('Файлы и вложения'),
        action: (
          <Button size="sm" disabled={!botId} onClick={load}>
            <RefreshCw size={14} aria-hidden="true" />
            {t('Обновить')}
          </Button>
        ),
      }}
      tools={
        <>
          <StorageMeter />
          <input
            type="search"
            className="text-input files-filter"
            value={filter}
            placeholder={t('Найти файл…')}
            aria-label={t('Найти файл')}
            onChange={(event) => setFilter(event.target.value)}
          />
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
