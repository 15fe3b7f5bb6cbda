/*
 * Renders one library file as a row with its facts, a main press and extra actions.
 * createFileMessage() rebuilds a chat message from the file, so that the attachment controls of
 * the chat can serve the library too. Whether that message exists decides the rest: with it the
 * row opens a preview and shows those controls, without it the row can only link to the file's
 * URL.
 */
import { ExternalLink, File, Image } from 'lucide-react';
import { lazy, Suspense, useMemo } from 'react';
import type { Message } from '../../engine/records/types';
import type { LibraryItem } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../kit/Row';
import { formatFileSize } from './formatFileSize';

/**
 * lazy() expects a module with a default export, and this component is a named one. Its code is
 * loaded when the first row with a message renders.
 */
const MessageAttachments = lazy(async () => ({
  default: (await import('../../chat/media/MessageAttachments')).MessageAttachments,
}));

/**
 * Russian source texts that the row passes to t(). Each kind of file needs an entry here.
 */
const kinds = { page: 'Страница', app: 'Приложение', file: 'Файл', image: 'Изображение' } as const;

/**
 * Returns the message that contains the file, with only the fields that the preview and the
 * download need.
 */
export function createFileMessage(file: LibraryItem, now = Date.now()): Message | null {
  const { threadId, messageId, name, path, mime } = file;
  // Both ids are needed: without them the file cannot be traced to a place in a chat.
  if (!threadId || !messageId) return null;
  return {
    id: messageId,
    role: 'bot',
    kind: 'file',
    text: '',
    at: file.modifiedAt ?? now,
    attachments: [{ kind: file.kind === 'image' ? 'image' : 'file', name, path, mime }],
  };
}

interface LibraryFileRowProps {
  file: LibraryItem;
  onPreview: (file: LibraryItem) => Promise<void>;
}

export function LibraryFileRow({ file, onPreview }: LibraryFileRowProps) {
  const { t } = useI18n();
  // For a file without a modification time the message takes the current time. Without the memo it
  // would be a new object with a new time on each render.
  const message = useMemo(() => createFileMessage(file), [file]);
  // Missing facts are dropped before the rest is joined with dots. An unknown size is the
  // exception and is stated in words.
  const facts = [
    file.botName,
    t(kinds[file.kind]),
    formatFileSize(file.bytes) || t('размер не указан'),
    formatDateTime(file.modifiedAt),
  ];
  // The preview goes before the link. A file with both a message and a URL opens the preview when
  // pressed, and still has the separate link among its actions. With neither, the row gets no
  // press at all.
  const press = message
    ? { onClick: () => onPreview(file) }
    : file.url && { href: file.url, target: '_blank', rel: 'noreferrer' };
  return (
    <Row
      as="article"
      className="library-file"
      isMultiline
      mark={
        <span className="library-file__icon">{file.kind === 'image' ? <Image /> : <File />}</span>
      }
      title={<strong>{file.name}</strong>}
      facts={facts.filter(Boolean).join(' · ')}
      {...(press && { press })}
      actions={
        <>
          {message && file.threadId && (
            <Suspense fallback={null}>
              <MessageAttachments
                message={message}
                threadId={file.threadId}
                onPreview={() => onPreview(file)}
              />
            </Suspense>
          )}
          {file.url && (
            <a
              className="button button--ghost button--sm"
              href={file.url}
              target="_blank"
              rel="noreferrer"
            >
              <ExternalLink size={14} aria-hidden="true" />
              {t('Открыть')}
            </a>
          )}
        </>
      }
    />
  );
}
