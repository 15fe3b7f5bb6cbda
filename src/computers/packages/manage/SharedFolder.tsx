/*
 * Shows one folder at a time, with its path on top and its entries below, and uploads files into
 * it. useSharedFolder holds the path, the entries and the upload state; this code draws them and
 * passes presses back. Steps of the path and folder rows open through openFolder, while file rows
 * are plain download links. An upload starts from a hidden file input that the visible button
 * clicks.
 */
import { ChevronRight, Download, File as FileIcon, Folder, Upload } from 'lucide-react';
import { Fragment, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Row } from '../../../shell/kit/Row';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { Spinner } from '../../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useInheritFocus } from '../../../shell/kit/useInheritFocus';
import { folderFileUrl } from '../packagesApi';
import { formatEntrySize, type SharedFolderEntry } from '../sharedFolderEntries';
import { useSharedFolder } from './useSharedFolder';

interface FolderPathProps {
  path: string;
  onOpen: (path: string) => void;
}

function FolderPath({ path, onOpen }: FolderPathProps) {
  const { t } = useI18n();
  // Splitting an empty path would give one empty name and thus a nameless step after the root.
  const parts = path ? path.split('/') : [];
  // For steps other than the current one, undefined removes aria-current altogether. The current
  // step stays pressable.
  const link = (name: string, target: string) => (
    <button
      type="button"
      aria-current={target === path || undefined}
      onClick={() => onOpen(target)}
    >
      {name}
    </button>
  );
  return (
    <nav className="folder-path" aria-label={t('Путь к папке')}>
      {link('~/Tolva-Shared', '')}
      {parts.map((name, depth) => {
        // For a/b, the steps lead to a and then a/b. The full path also serves as the key, since
        // names can repeat, as in a/a.
        const target = parts.slice(0, depth + 1).join('/');
        return (
          <Fragment key={target}>
            <ChevronRight aria-hidden="true" />
            {link(name, target)}
          </Fragment>
        );
      })}
    </nav>
  );
}

interface EntryRowProps {
  entry: SharedFolderEntry;
  /**
   * Null for a file without a download address. Its row is then shown without the icon and cannot
   * be pressed.
   */
  url: string | null;
  onOpen: (path: string) => void;
}

function EntryRow({ entry: { name, path, type, size }, url, onOpen }: EntryRowProps) {
  const { t } = useI18n();
  // Folders return early and ignore url, although the list computes one for every entry.
  if (type === 'dir') {
    return (
      <Row
        as="li"
        data-seq66-file="dir"
        mark={<Folder aria-hidden="true" />}
        title={name}
        end={<ChevronRight aria-hidden="true" />}
        press={{ onClick: () => onOpen(path) }}
      />
    );
  }
  // The value is null without an address, and the row below turns that into undefined.
  const download = url && {
    href: url,
    download: name,
    'aria-label': t('Скачать {value0}', { value0: name }),
    'data-seq66-download': '',
  };
  return (
    <Row
      as="li"
      data-seq66-file="file"
      mark={<FileIcon aria-hidden="true" />}
      title={name}
      note={formatEntrySize(size)}
      end={url && <Download aria-hidden="true" />}
      press={download || undefined}
    />
  );
}

/** The folder in which the bot and the user exchange files. */
export function SharedFolder({ computerId }: { computerId: string }) {
  const { t } = useI18n();
  const picker = useRef<HTMLInputElement>(null);
  // entries is null while loading. An empty array shows the error if there is one, and otherwise
  // the text for an empty folder.
  const { path, open, entries, error, upload, isUploading, note } = useSharedFolder(computerId);
  const frame = useFocusAfterBusy(isUploading);
  useInheritFocus(frame);
  const openFolder = (target: string) => {
    // The pressed row is about to unmount. Without this, the keyboard focus would be lost with
    // it.
    frame.current?.focus({ preventScroll: true });
    open(target);
  };
  return (
    <div ref={frame} tabIndex={-1} className="folder" data-seq66-files="">
      <div className="folder__bar">
        <FolderPath path={path} onOpen={openFolder} />
        <Button
          size="sm"
          data-seq66-upload=""
          disabled={isUploading}
          onClick={() => picker.current?.click()}
        >
          {isUploading ? <Spinner /> : <Upload aria-hidden="true" />}
          {t('Загрузить')}
        </Button>
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          aria-label={t('Выбрать файлы для загрузки')}
          onChange={({ currentTarget: input }) => {
            // Copied into an array before the input is cleared, because clearing it also empties
            // its file list.
            const files = [...(input.files ?? [])];
            // Allows the user to select the same files again.
            input.value = '';
            // Not awaited, since the progress and the result come back through isUploading and
            // note.
            void upload(files);
          }}
        />
      </div>
      {entries === null && <Skeleton label={t('Загружаем…')} />}
      {entries?.length === 0 && (
        <p className="folder__empty">
          {error ?? t('Пока пусто. Загрузи файл или дождись первого отчёта бота.')}
        </p>
      )}
      {entries && entries.length > 0 && (
        <ul className="rows">
          {entries.map((entry) => (
            <EntryRow
              key={entry.name}
              entry={entry}
              url={folderFileUrl(computerId, entry.path)}
              onOpen={openFolder}
            />
          ))}
        </ul>
      )}
      {note && <p role="status">{note}</p>}
    </div>
  );
}
