/*
 * Renders the rows of the files tab: single files, folders that open and close, and trees built
 * from both. The rows keep no state of their own. They read which folders are open and which
 * action is running from a shared `FileRowsState`, and report clicks back through it.
 */
import { ChevronDown, ChevronRight, Download, Eye, File, Folder, Image } from 'lucide-react';
import type { ReactNode } from 'react';
import type { LibraryItem } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { type FileTreeNode, previewKindOf } from './fileTree';

export type FileAction = 'preview' | 'download';

/** The state and actions that all rows of the tab share. */
export interface FileRowsState {
  /**
   * Holds the `openKey` of each open folder. In a tree this is the path of the folder, so folders
   * with equal names in different places open separately.
   */
  expanded: ReadonlySet<string>;
  toggle: (key: string) => void;
  /**
   * Returns the file with the same path that the bot has sent in the chat, if there is one. Only
   * such files can be opened.
   */
  findShared: (file: LibraryItem) => LibraryItem | undefined;
  open: (action: FileAction, file: LibraryItem) => void;
  /**
   * The running action, or null. While it is set, the buttons of all rows are disabled, so one
   * action runs at a time.
   */
  pending: { action: FileAction; file: LibraryItem } | null;
}

/**
 * Each level adds 14 pixels to the base of 8, so depth 2 gives 36. The inline start side follows
 * the text direction.
 */
const indent = (depth: number) => ({ paddingInlineStart: 8 + 14 * depth });

interface FileRowProps {
  file: LibraryItem;
  name?: string;
  depth?: number;
  list: FileRowsState;
}

/**
 * Shows buttons for a file that was sent in the chat, and a hint for one that was not. A file of
 * kind `none` can be downloaded but gets no preview button.
 */
export function FileRow({ file, name = file.name, depth = 0, list }: FileRowProps) {
  const { t } = useI18n();
  const { pending, open } = list;
  const kind = previewKindOf(file.name, file.mime);
  const Icon = kind === 'image' ? Image : File;
  // The actions receive this file and not the `file` of the row, because the sent one is what can
  // be opened.
  const shared = list.findShared(file);
  // The spinner replaces the icon just on the button whose action is running. The file is compared
  // by identity, so `pending.file` has to be the same object that `findShared` returns.
  const renderButton = (action: FileAction, icon: ReactNode, label: string) =>
    shared && (
      <IconButton
        {...{ [`data-files590-${action}`]: '' }}
        label={label}
        disabled={pending !== null}
        onClick={() => open(action, shared)}
      >
        {pending?.action === action && pending.file === shared ? <Spinner /> : icon}
      </IconButton>
    );
  return (
    <li className="files590-row" style={indent(depth)} data-files590-file={name}>
      <Icon aria-hidden="true" />
      <span title={name}>{name}</span>
      {shared ? (
        <>
          {kind !== 'none' &&
            renderButton(
              'preview',
              <Eye aria-hidden="true" />,
              t('Открыть {value0}', { value0: name }),
            )}
          {renderButton(
            'download',
            <Download aria-hidden="true" />,
            t('Скачать {value0}', { value0: name }),
          )}
        </>
      ) : (
        <small title={t('Бот ещё не отправлял этот файл в чат — попросите его прислать файл.')}>
          {t('только список')}
        </small>
      )}
    </li>
  );
}

interface FolderRowProps {
  openKey: string;
  name: string;
  depth?: number;
  /**
   * Without a count no number is shown, but a count of 0 is.
   */
  count?: number;
  dataAttributes: Record<`data-${string}`, string>;
  list: FileRowsState;
  /**
   * Rendered just while the folder is open, so a closed folder adds no rows to the page.
   */
  children: ReactNode;
}

export function FolderRow({
  openKey,
  name,
  depth = 0,
  count,
  dataAttributes,
  list,
  children,
}: FolderRowProps) {
  const isOpen = list.expanded.has(openKey);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <li {...dataAttributes}>
      <button
        type="button"
        className="files590-row"
        style={indent(depth)}
        aria-expanded={isOpen}
        onClick={() => list.toggle(openKey)}
      >
        <Chevron aria-hidden="true" />
        <Folder aria-hidden="true" />
        <span title={name}>{name}</span>
        {count !== undefined && <small>{count}</small>}
      </button>
      {isOpen && <ul>{children}</ul>}
    </li>
  );
}

export function FileTree({
  nodes,
  depth,
  list,
}: {
  nodes: FileTreeNode[];
  depth: number;
  list: FileRowsState;
}) {
  // A node with a file becomes a row, and one without becomes a folder whose children are rendered
  // by the same component one level deeper. The `file:` prefix keeps the React keys apart when a
  // file and a folder have the same path.
  return nodes.map(({ name, path, file, children }) =>
    file ? (
      <FileRow key={`file:${path}`} file={file} name={name} depth={depth} list={list} />
    ) : (
      <FolderRow
        key={path}
        openKey={path}
        name={name}
        depth={depth}
        dataAttributes={{ 'data-files590-dir': name }}
        list={list}
      >
        <FileTree nodes={children} depth={depth + 1} list={list} />
      </FolderRow>
    ),
  );
}
