import { Clock, File, PenLine, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { attachmentUrl } from '../engine/endpoints/attachmentUrl';
import { safeImageSrc } from '../engine/records/image';
import { useI18n } from '../i18n/I18nProvider';
import { Spinner } from '../shell/kit/Spinner';
import { useStore } from '../shell/kit/useStore';
import { inviteToWrite } from './composerState';
import { isMarkableImage } from './markup/isMarkableImage';
import type { Attachments, ComposerParts, MarkupTarget, PendingAttachment } from './types';
import './AttachmentChips.css';

const stateKeys = {
  uploading: 'Загружаем файлы…',
  local: 'Загрузится после подключения',
  ready: 'Файл загружен',
};

const icons = { uploading: <Spinner />, local: <Clock aria-hidden />, ready: <File aria-hidden /> };

/** Where the page finds a chosen picture; one that came back from the queue is with the engine. */
function usePictureAddress(file: File, stored: string | null): string | null {
  const isHere = isMarkableImage(file) && file.size > 0;
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    if (!isHere) return;
    const own = URL.createObjectURL(file);
    setAddress(own);
    return () => URL.revokeObjectURL(own);
  }, [isHere, file]);
  if (!isMarkableImage(file)) return null;
  return isHere ? address : stored;
}

interface ChipProps {
  chosen: PendingAttachment;
  stored: string | null;
  onMarkUp: (address?: string) => void;
  onRemove: () => void;
}

function Chip({ chosen, stored, onMarkUp, onRemove }: ChipProps) {
  const { t } = useI18n();
  const { file, status, uploadId } = chosen;
  const state = t(stateKeys[status]);
  const picture = usePictureAddress(file, stored);
  return (
    <li className={`composer-chip is-${status}`} title={`${file.name} · ${state}`}>
      {picture && status !== 'uploading' ? (
        <img className="composer-chip__picture" src={picture} alt="" />
      ) : (
        icons[status]
      )}
      <span className="composer-chip__name">{file.name}</span>
      <span className="visually-hidden">{state}</span>
      {isMarkableImage(file) && (
        <button
          type="button"
          className="composer-markup-seq69"
          data-markup-open-seq69={uploadId}
          aria-label={t('Разметить изображение')}
          title={t('Разметить изображение')}
          onClick={() => onMarkUp(stored ?? undefined)}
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

/** The files of the next message, and why one is missing among them. */
export function AttachmentChips({ parts, attachments, onMarkUp }: AttachmentChipsProps) {
  const { engine, composer } = parts;
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const files = useStore(composer, (state) => state.files[threadId]) ?? [];
  const error = useStore(composer, ({ attachmentError }) =>
    attachmentError?.threadId === threadId ? attachmentError.text : null,
  );
  if (files.length === 0 && !error) return null;
  return (
    <div className="composer-attachments">
      {files.length > 0 && (
        <ul>
          {files.map((chosen) => (
            <Chip
              key={chosen.uploadId}
              chosen={chosen}
              stored={
                chosen.uploaded && chosen.file.size === 0
                  ? safeImageSrc(attachmentUrl(chosen.uploaded.path))
                  : null
              }
              onMarkUp={(address) =>
                onMarkUp({ uploadId: chosen.uploadId, file: chosen.file, address, threadId })
              }
              onRemove={() => {
                attachments.remove(threadId, chosen.uploadId);
                // The pressed button is gone.
                inviteToWrite();
              }}
            />
          ))}
        </ul>
      )}
      {error && <p role="alert">{error}</p>}
    </div>
  );
}
