import { Suspense, useEffect, useMemo, useState } from 'react';
import { TEXT_EXT_RE } from '../../content/markdown/links/fileLinks';
import { downloadMessageFile, previewMessageFile } from '../../engine/endpoints/attachments';
import { engineErrorText } from '../../engine/errorTexts';
import type { Attachment, Message } from '../../engine/records/types';
import { neighbours } from '../../shell/screens/neighbours';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { lazyNamed } from '../lazyNamed';
import { type AttachmentAction, AttachmentRow } from './AttachmentRow';
import { filePreview } from './files/filePreview';
import { saveBlobDownload } from './files/saveBlobDownload';
import { attachmentSrc, galleryImages } from './galleryImages';
import type { ShownText } from './TextPreview';
import { ImageViewer } from './viewer/ImageViewer';
import type { Shot } from './viewer/lightbox';
import './MessageAttachments.css';

const TextPreview = lazyNamed(() => import('./TextPreview'), 'TextPreview');

export interface MessageAttachmentsProps {
  message: Message;
  threadId: string;
  /** The gallery shows the pictures. */
  skipImagesR12?: boolean;
}

/** The files of a message, to look at and to save. */
export function MessageAttachments({ message, threadId, skipImagesR12 }: MessageAttachmentsProps) {
  const { engine } = useWorkspace();
  const [running, setRunning] = useState<{ index: number; action: AttachmentAction } | null>(null);
  const [error, setError] = useState<unknown>(null);
  const [picture, setPicture] = useState<Shot | null>(null);
  const [text, setText] = useState<ShownText | null>(null);
  const attachments = message.attachments ?? [];
  const inGallery = useMemo(
    () => new Set(skipImagesR12 ? galleryImages(message).map((image) => image.attachment) : []),
    [message, skipImagesR12],
  );

  const shownAddress = picture?.src;
  useEffect(() => {
    if (shownAddress) return () => URL.revokeObjectURL(shownAddress);
  }, [shownAddress]);

  if (attachments.length === inGallery.size && !error) return null;

  async function run(index: number, action: AttachmentAction, work: () => Promise<void>) {
    setRunning({ index, action });
    setError(null);
    await work().catch(setError);
    setRunning(null);
  }

  const load = ({ path }: Attachment) =>
    downloadMessageFile(engine.api, threadId, message.id, path);

  const download = (attachment: Attachment, index: number) =>
    run(index, 'download', async () => saveBlobDownload(await load(attachment), attachment.name));

  function preview({ kind, name }: Attachment, index: number, address: string) {
    // What the page shows already needs no second download.
    if (!neighbours.sidePanel && /^https?:/.test(address))
      return setPicture({ src: address, alt: name });
    return run(index, 'preview', async () => {
      const file = await previewMessageFile(engine.api, threadId, message.id, index);
      const isImage = kind === 'image';
      const shown = await filePreview(file, { name, isImage, isText: TEXT_EXT_RE.test(name) });
      if (neighbours.sidePanel) neighbours.sidePanel.showSidePanelPreview(shown);
      else if (shown.kind === 'image') setPicture({ src: shown.src, alt: name });
      else if (shown.kind === 'text') setText(shown);
      else shown.download();
    });
  }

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
                onPreview={
                  neighbours.sidePanel ||
                  attachment.kind === 'image' ||
                  TEXT_EXT_RE.test(attachment.name)
                    ? (address) => preview(attachment, index, address)
                    : undefined
                }
              />
            ),
        )}
      </ul>
      {error !== null && <p role="alert">{engineErrorText(error)}</p>}
      {text && (
        <Suspense fallback={null}>
          <TextPreview file={text} onClose={() => setText(null)} />
        </Suspense>
      )}
      {picture && (
        <ImageViewer
          className="lightbox-seq62"
          shots={[picture]}
          index={0}
          onIndex={() => {}}
          onClose={() => setPicture(null)}
        />
      )}
    </div>
  );
}
