/*
 * Renders one attached file as a list item: a picture, a voice note button or a plain icon, then
 * the name and the buttons. The row loads and saves nothing by itself. It passes `load` to the
 * picture or the voice button and reports clicks through callbacks, while the parent tells it
 * through `running` and `isDisabled` what is in progress.
 */
import { Download, Eye, File } from 'lucide-react';
import { useState } from 'react';
import type { Attachment } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { UnsupportedImage } from '../../shell/kit/UnsupportedImage';
import { AttachmentImage } from './AttachmentImage';
import { keepTextFieldFocus } from './keepTextFieldFocus';
import { VoiceNoteButton } from './VoiceNoteButton';

export type AttachmentAction = 'preview' | 'download';

interface AttachmentRowProps {
  attachment: Attachment;
  /**
   * With null, the picture is fetched through `load` instead.
   */
  src: string | null;
  load: () => Promise<Blob>;
  /**
   * Selects the button that shows a spinner. It does not block clicks; that is the task of
   * `isDisabled`.
   */
  running: AttachmentAction | null;
  /**
   * The buttons are inactive but keep the focus, so they use `aria-disabled` instead of
   * `disabled`.
   */
  isDisabled: boolean;
  onDownload: () => void;
  /**
   * Receives errors of the voice note button only.
   */
  onFailure: (error: unknown) => void;
  onPreview: () => void;
}

/**
 * The name decides when the type is missing or general: `memo.MP3` with `application/octet-stream`
 * counts as audio.
 */
const isAudio = ({ name, mime = '' }: Attachment): boolean =>
  mime.startsWith('audio/') || /\.(mp3|wav|m4a|ogg|opus)$/i.test(name);

/** A file of a message, with buttons to preview and download it. */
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
  // Set once the file was downloaded but could not be displayed. It removes the preview button and
  // leaves the download, and stays set while the row is mounted.
  const [isUnsupported, setUnsupported] = useState(false);
  const preview = () => {
    // `aria-disabled` does not stop clicks, so the handler must check. The picture uses this
    // handler too.
    if (!isDisabled) onPreview();
  };

  return (
    <li
      className={isImage ? 'message-attachment is-image' : 'message-attachment'}
      onMouseDown={keepTextFieldFocus}
    >
      <span className="message-attachment__picture">
        {isImage ? (
          <AttachmentImage
            src={src}
            alt={name}
            load={load}
            onClick={preview}
            onUnsupported={() => setUnsupported(true)}
          />
        ) : isAudio(attachment) ? (
          <VoiceNoteButton name={name} load={load} onFailure={onFailure} />
        ) : (
          <File aria-hidden="true" />
        )}
        {isUnsupported && <UnsupportedImage file={attachment} />}
      </span>
      <span className="message-attachment__words">
        <strong title={name}>{name}</strong>
        <small>{isImage ? t('Изображение') : attachment.mime || t('Файл')}</small>
      </span>
      {!isUnsupported && (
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
