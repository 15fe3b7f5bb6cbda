/*
 * Draws one library item as a row and decides what can be done with it. An item with a `url` opens
 * in a new tab, one that belongs to a chat message can be previewed or downloaded through `files`,
 * and the rest only show a note. Pressing the row does the same as its first button.
 */
import { Download, ExternalLink, Eye, FileText, Image } from 'lucide-react';
import type { LibraryItem } from '../../../../engine/records/workspaceTypes';
import { useI18n } from '../../../../i18n/I18nProvider';
import { IconButton } from '../../../../shell/kit/IconButton';
import { Row } from '../../../../shell/kit/Row';
import { Spinner } from '../../../../shell/kit/Spinner';
import type { useFileActions } from './useFileActions';

interface LibraryRowProps {
  item: LibraryItem;
  /** The bot or chat that created the item, or else its kind. */
  origin: string;
  files: ReturnType<typeof useFileActions>;
}

export function LibraryRow({ item, origin, files }: LibraryRowProps) {
  const { t } = useI18n();
  const { name, kind, url, threadId, messageId, path } = item;
  // Puts the file name into the accessible name, so that the same buttons in different rows can be
  // told apart.
  const withName = (action: string) => t('{value0} {value1}', { value0: action, value1: name });
  const isPreviewing = files.isRunning(item, 'preview');
  // All three values are needed, because the download finds a file by thread, message and path.
  const isInChat = threadId && messageId && path;
  // The order matters: a `url` wins even if the item is also in a chat. With neither, the value is
  // falsy and the spread below passes no `press` to the row.
  const press = url
    ? { href: url, target: '_blank', rel: 'noopener noreferrer' }
    : isInChat && { onClick: () => files.open(item, 'preview') };
  const actions = url ? (
    <a
      className="button button--ghost button--icon"
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      aria-label={withName(t('Открыть'))}
      title={t('Открыть')}
    >
      <ExternalLink aria-hidden="true" />
    </a>
  ) : isInChat ? (
    <>
      <IconButton
        label={withName(t('Превью'))}
        disabled={files.isBusy}
        onClick={() => files.open(item, 'preview')}
      >
        {isPreviewing ? <Spinner /> : <Eye aria-hidden="true" />}
      </IconButton>
      <IconButton
        label={withName(t('Скачать'))}
        disabled={files.isBusy}
        onClick={() => files.open(item, 'download')}
      >
        <Download aria-hidden="true" />
      </IconButton>
    </>
  ) : (
    <small>{t('Не отправлено в чат')}</small>
  );
  return (
    <Row
      as="article"
      isMultiline
      className="library-row-463"
      mark={kind === 'image' ? <Image aria-hidden="true" /> : <FileText aria-hidden="true" />}
      title={<strong>{name}</strong>}
      note={origin}
      {...(press && { press })}
      actions={actions}
    />
  );
}
