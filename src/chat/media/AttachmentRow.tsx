import { Download, Eye, File } from 'lucide-react';
import { useState } from 'react';
import type { Attachment } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { UnsupportedImage } from '../../shell/kit/UnsupportedImage';
import { AttachmentImage } from './AttachmentImage';
import { keepTyping } from './keepTyping';
import { VoiceNoteButton } from './VoiceNoteButton';

export type AttachmentAction = 'preview' | 'download';

interface AttachmentRowProps {
  attachment: Attachment;
  src: string | null;
  load: () => Promise<Blob>;
  /** What runs for this file. */
  running: AttachmentAction | null;
  /** Its buttons do nothing now. They keep the focus, so they are not disabled outright. */
  isDisabled: boolean;
  onDownload: () => void;
  onFailure: (error: unknown) => void;
  onPreview: () => void;
}

const isSound = ({ name, mime = '' }: Attachment): boolean =>
  mime.startsWith('audio/') || /\.(mp3|wav|m4a|ogg|opus)$/i.test(name);

/** One file of a message, with what can be done with it. */
export function AttachmentRow({
  attachment,
  src,
  load,
  running,
  isDisabled,
  onDownload,
  onFailure,
  onPreview,
}: AttachmentRowProps) {
  const { t } = useI18n();
  const { kind, name } = attachment;
  const isImage = kind === 'image';
  const [isUnseen, setUnseen] = useState(false);
  const preview = () => {
    if (!isDisabled) onPreview();
  };

  return (
    <li
      className={isImage ? 'message-attachment is-image' : 'message-attachment'}
      onMouseDown={keepTyping}
    >
      <span className="message-attachment__picture">
        {isImage ? (
          <AttachmentImage
            src={src}
            alt={name}
            load={load}
            onClick={preview}
            onUnseen={() => setUnseen(true)}
          />
        ) : isSound(attachment) ? (
          <VoiceNoteButton name={name} load={load} onFailure={onFailure} />
        ) : (
          <File aria-hidden="true" />
        )}
        {isUnseen && <UnsupportedImage file={attachment} />}
      </span>
      <span className="message-attachment__words">
        <strong title={name}>{name}</strong>
        <small>{isImage ? t('Изображение') : attachment.mime || t('Файл')}</small>
      </span>
      {!isUnseen && (
        <IconButton
          className="message-attachment__open"
          label={t('Предпросмотр {value0}', { value0: name })}
          aria-disabled={isDisabled}
          onClick={preview}
        >
          {running === 'preview' ? <Spinner /> : <Eye aria-hidden="true" />}
        </IconButton>
      )}
      <IconButton
        label={t('Скачать {value0}', { value0: name })}
        aria-disabled={isDisabled}
        onClick={() => !isDisabled && onDownload()}
      >
        {running === 'download' ? <Spinner /> : <Download aria-hidden="true" />}
      </IconButton>
    </li>
  );
}
