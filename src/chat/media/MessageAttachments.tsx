/*
 * Lists the files of a message as rows and carries out the downloads and previews that the rows
 * ask for. Both actions pass through one runner, which records the busy row and the last error for
 * the next render. An image of an unsent message is read from its own URL. Other files are
 * requested under the stored message id, so their requests wait until the engine has the message.
 * A preview opens in the side panel unless the parent supplies its own handler.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { TEXT_EXT_RE } from '../../content/markdown/links/imageFileLinks';
import { downloadMessageFile, previewMessageFile } from '../../engine/endpoints/attachments';
import { engineErrorText } from '../../engine/errorTexts';
import type { Attachment, Message } from '../../engine/records/types';
import { isLocalRow } from '../../shell/engineState/messages/messageCache';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { type AttachmentAction, AttachmentRow } from './AttachmentRow';
import { createFilePreview } from './files/createFilePreview';
import { saveBlobDownload } from './files/saveBlobDownload';
import { galleryImages, getAttachmentSrc } from './galleryImages';
import './MessageAttachments.css';

/**
 * Returns a function that resolves to the engine's id of the message. For a message that is still
 * being sent, it waits until the engine has stored it.
 */
function useStoredId(message: Message): () => Promise<string> {
  // A ref keeps the waiting resolvers across renders, and adding one does not cause a render.
  const pendingCallbacks = useRef<((id: string) => void)[]>([]);
  const storedId = isLocalRow(message) ? null : message.id;

  // Runs again when the id changes from null to the stored one. `splice(0)` empties the queue
  // while handing it over, so a resolver is not called a second time.
  useEffect(() => {
    if (storedId === null) return;
    for (const callback of pendingCallbacks.current.splice(0)) callback(storedId);
  }, [storedId]);

  return () =>
    new Promise((resolve) => {
      if (storedId === null) pendingCallbacks.current.push(resolve);
      else resolve(storedId);
    });
}

export interface MessageAttachmentsProps {
  message: Message;
  threadId: string;
  /** Skips the images that the gallery shows. */
  skipImagesR12?: boolean;
  /** Replaces the preview in the side panel, which a dialog would cover. */
  onPreview?: () => Promise<void>;
}

/** The files of a message, with preview and download. */
export function MessageAttachments({
  message,
  threadId,
  skipImagesR12,
  onPreview,
}: MessageAttachmentsProps) {
  const { engine } = useWorkspace();
  const [running, setRunning] = useState<{ index: number; action: AttachmentAction } | null>(null);
  const [error, setError] = useState<unknown>(null);
  const getStoredId = useStoredId(message);
  const attachments = message.attachments ?? [];
  // The set holds the attachment objects themselves, so the lookup below works by identity and
  // relies on `galleryImages` passing on the same objects. With two images and a PDF, the set has
  // two entries and only the PDF gets a row. A single image yields an empty set and keeps its row.
  const galleryAttachments = useMemo(
    () => new Set(skipImagesR12 ? galleryImages(message).map((image) => image.attachment) : []),
    [message, skipImagesR12],
  );

  // Equal counts mean that no row is left, which includes a message without files (0 and 0). An
  // error keeps the component visible so that its alert can be read. The return must stay below
  // the hooks, which React needs to run in the same order on each render.
  if (attachments.length === galleryAttachments.size && !error) return null;

  // A rejection of `work` is turned into state here, so `running` is cleared after a failure too.
  // While it is set, the rows are all disabled, not just the busy one.
  async function run(index: number, action: AttachmentAction, work: () => Promise<void>) {
    setRunning({ index, action });
    setError(null);
    await work().catch(setError);
    setRunning(null);
  }

  /** The image of a message that is still being sent is available by its own URL. */
  const loadUnsent = (attachment: Attachment) => {
    const src = isLocalRow(message) && getAttachmentSrc(attachment);
    return src ? engine.api.requestBlob(src) : null;
  };

  // `??` looks at the promise, not at its result: if the request for an unsent image fails, the
  // error is passed on and the engine endpoint is not tried. The stored id is awaited only when
  // there is no such request.
  const load = async (attachment: Attachment) =>
    loadUnsent(attachment) ??
    downloadMessageFile(engine.api, threadId, await getStoredId(), attachment.path);

  const download = (attachment: Attachment, index: number) =>
    run(index, 'download', async () => saveBlobDownload(await load(attachment), attachment.name));

  // `index` is the position in the full attachment list. Rows are therefore skipped while mapping
  // instead of being filtered out first: after two gallery images, a PDF still has index 2.
  const preview = (attachment: Attachment, index: number) =>
    run(index, 'preview', async () => {
      if (onPreview) return onPreview();
      const { kind, name } = attachment;
      const file = await (loadUnsent(attachment) ??
        previewMessageFile(engine.api, threadId, await getStoredId(), index));
      const isImage = kind === 'image';
      const isText = TEXT_EXT_RE.test(name);
      sidePanel.showSidePanelPreview(await createFilePreview(file, { name, isImage, isText }));
    });

  return (
    <div className="message-attachments">
      <ul>
        {attachments.map(
          (attachment, index) =>
            !galleryAttachments.has(attachment) && (
              <AttachmentRow
                // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be attached twice
                key={index}
                attachment={attachment}
                src={getAttachmentSrc(attachment)}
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
