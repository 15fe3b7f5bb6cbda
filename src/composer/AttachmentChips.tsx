/*
 * Shows the files attached to the current thread's draft as chips, with an upload status, a
 * preview for images, and buttons to mark up or remove them. The list and the error come from the
 * composer store under the selected thread's id. A chip previews the file's own bytes when it has
 * some, and otherwise the stored copy. Removal goes through `attachments`, while markup is handed
 * to the parent together with the thread id.
 */
import { Clock, File, PenLine, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { attachmentUrl } from '../engine/endpoints/attachmentUrl';
import { safeImageSrc } from '../engine/records/image';
import { useI18n } from '../i18n/I18nProvider';
import { Spinner } from '../shell/kit/Spinner';
import { useStore } from '../shell/kit/useStore';
import { focusComposerOnDesktop } from './composerState';
import { isMarkableImage } from './markup/attachMarkedImage';
import type { Attachments, ComposerParts, MarkupTarget, PendingAttachment } from './types';
import './AttachmentChips.css';

/**
 * The keys match those of `icons`, and a chip looks up both by its status.
 */
const statusTexts = {
  uploading: 'Загружаем файлы…',
  local: 'Загрузится после подключения',
  ready: 'Файл загружен',
};

const icons = { uploading: <Spinner />, local: <Clock aria-hidden />, ready: <File aria-hidden /> };

/**
 * Returns the preview URL of an attached image. An attachment that was restored from the queue
 * has no local bytes, so its preview comes from the engine.
 */
function useImageUrl(file: File, storedUrl: string | null): string | null {
  // A file of size 0 stands for a restored attachment, so no object URL is made for it.
  const isLocal = isMarkableImage(file) && file.size > 0;
  const [localUrl, setLocalUrl] = useState<string | null>(null);
  useEffect(() => {
    if (!isLocal) return;
    const objectUrl = URL.createObjectURL(file);
    setLocalUrl(objectUrl);
    // An object URL keeps the file's bytes in memory until it is revoked. This runs when the file
    // changes and when the chip unmounts.
    return () => URL.revokeObjectURL(objectUrl);
  }, [isLocal, file]);
  if (!isMarkableImage(file)) return null;
  // The local URL is still null on the first render, because the effect sets it afterwards. Until
  // then the chip shows its status icon.
  return isLocal ? localUrl : storedUrl;
}

interface ChipProps {
  attachment: PendingAttachment;
  /**
   * Set only for an uploaded attachment without local bytes, otherwise null.
   */
  storedUrl: string | null;
  /**
   * The address is left out when there is no stored copy to load, and the receiver then has just
   * the file.
   */
  onMarkUp: (address?: string) => void;
  onRemove: () => void;
}

function Chip({ attachment, storedUrl, onMarkUp, onRemove }: ChipProps) {
  const { t } = useI18n();
  const { file, status, uploadId } = attachment;
  const statusText = t(statusTexts[status]);
  const imageUrl = useImageUrl(file, storedUrl);
  return (
    <li className={`composer-chip is-${status}`} title={`${file.name} · ${statusText}`}>
      {imageUrl && status !== 'uploading' ? (
        <img className="composer-chip__picture" src={imageUrl} alt="" />
      ) : (
        icons[status]
      )}
      <span className="composer-chip__name">{file.name}</span>
      <span className="visually-hidden">{statusText}</span>
      {isMarkableImage(file) && (
        <button
          type="button"
          className="composer-markup-seq69"
          data-markup-open-seq69={uploadId}
          aria-label={t('Разметить изображение')}
          title={t('Разметить изображение')}
          onClick={() => onMarkUp(storedUrl ?? undefined)}
        >
          <PenLine aria-hidden="true" />
        </button>
      )}
      <button
        type="button"
        aria-label={t('Убрать вложение {value0} из сообщения', { value0: file.name })}
        onClick={onRemove}
      >
        <X aria-hidden="true" />
      </button>
    </li>
  );
}

interface AttachmentChipsProps {
  parts: ComposerParts;
  attachments: Attachments;
  onMarkUp: (target: MarkupTarget) => void;
}

export function AttachmentChips({ parts, attachments, onMarkUp }: AttachmentChipsProps) {
  const { engine, composer } = parts;
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  // The fallback stays outside the selector, which therefore returns the stored list or undefined
  // and not a new array on each call.
  const files = useStore(composer, (state) => state.files[threadId]) ?? [];
  // An error that belongs to another thread is kept in the store but not shown here.
  const error = useStore(composer, ({ attachmentError }) =>
    attachmentError?.threadId === threadId ? attachmentError.text : null,
  );
  // An error alone is enough to render, for instance when the only chosen file was not accepted.
  if (files.length === 0 && !error) return null;
  return (
    <div className="composer-attachments">
      {files.length > 0 && (
        <ul>
          {files.map((attachment) => (
            <Chip
              key={attachment.uploadId}
              attachment={attachment}
              storedUrl={
                attachment.uploaded && attachment.file.size === 0
                  ? safeImageSrc(attachmentUrl(attachment.uploaded.path))
                  : null
              }
              onMarkUp={(url) =>
                onMarkUp({ uploadId: attachment.uploadId, file: attachment.file, url, threadId })
              }
              onRemove={() => {
                attachments.remove(threadId, attachment.uploadId);
                // The pressed button disappears and would take the focus with it.
                focusComposerOnDesktop();
              }}
            />
          ))}
        </ul>
      )}
      {error && <p role="alert">{error}</p>}
    </div>
  );
}
