import { useMemo, useState } from 'react';
import { TEXT_EXT_RE } from '../../content/markdown/links/imageFileLinks';
import { downloadMessageFile, previewMessageFile } from '../../engine/endpoints/attachments';
import { engineErrorText } from '../../engine/errorTexts';
import type { Attachment, Message } from '../../engine/records/types';
import { isLocalRow } from '../../shell/engineState/messages/messageCache';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { type AttachmentAction, AttachmentRow } from './AttachmentRow';
import { filePreview } from './files/filePreview';
import { saveBlobDownload } from './files/saveBlobDownload';
import { attachmentSrc, galleryImages } from './galleryImages';
import { useStoredId } from './useStoredId';
import './MessageAttachments.css';

export interface MessageAttachmentsProps {
  message: Message;
  threadId: string;
  /** The gallery shows the pictures. */
  skipImagesR12?: boolean;
  /** Shows a file in place of the panel beside the chat, which a window would cover. */
  onPreview?: () => Promise<void>;
}

/** The files of a message, to look at and to save. */
export function MessageAttachments({
  message,
  threadId,
  skipImagesR12,
  onPreview,
}: MessageAttachmentsProps) {
  const { engine } = useWorkspace();
  const [running, setRunning] = useState<{ index: number; action: AttachmentAction } | null>(null);
  const [error, setError] = useState<unknown>(null);
  const storedId = useStoredId(message);
  const attachments = message.attachments ?? [];
  const inGallery = useMemo(
    () => new Set(skipImagesR12 ? galleryImages(message).map((image) => image.attachment) : []),
    [message, skipImagesR12],
  );

  if (attachments.length === inGallery.size && !error) return null;

  async function run(index: number, action: AttachmentAction, work: () => Promise<void>) {
    setRunning({ index, action });
    setError(null);
    await work().catch(setError);
    setRunning(null);
  }

  /** A picture can be had before its message is stored. */
  const loadEarly = (attachment: Attachment) => {
    const src = isLocalRow(message) && attachmentSrc(attachment);
    return src ? engine.api.requestBlob(src) : null;
  };

  const load = async (attachment: Attachment) =>
    loadEarly(attachment) ??
    downloadMessageFile(engine.api, threadId, await storedId(), attachment.path);

  const download = (attachment: Attachment, index: number) =>
    run(index, 'download', async () => saveBlobDownload(await load(attachment), attachment.name));

  const preview = (attachment: Attachment, index: number) =>
    run(index, 'preview', async () => {
      if (onPreview) return onPreview();
      const { kind, name } = attachment;
      const file = await (loadEarly(attachment) ??
        previewMessageFile(engine.api, threadId, await storedId(), index));
      const isImage = kind === 'image';
      const isText = TEXT_EXT_RE.test(name);
      sidePanel.showSidePanelPreview(await filePreview(file, { name, isImage, isText }));
    });

  return (
    <div className="message-attachments">
      <ul>
        {attachments.map(
          (attachment, index) =>
            !inGallery.has(attachment) && (
              <AttachmentRow
                // biome-ignore lint/suspicious/noArrayIndexKey: one file may be attached twice
                key={index}
                attachment={attachment}
                src={attachmentSrc(attachment)}
                load={async () => (await load(attachment)).blob}
                running={running?.index === index ? running.action : null}
                isDisabled={running !== null}
                onFailure={setError}
                onDownload={() => download(attachment, index)}
                onPreview={() => preview(attachment, index)}
              />
            ),
        )}
      </ul>
      {error !== null && <p role="alert">{engineErrorText(error)}</p>}
    </div>
  );
}
