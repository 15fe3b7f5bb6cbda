import type { Message } from '../../engine/records/types';
import { isLiveCard } from '../cards/isLiveCard';
import {
  ApprovalCard,
  AttachmentGallery,
  MessageAttachments,
  MessageExtras,
  ServerCard,
} from '../message/lazyMessageParts';
import type { PaneParts } from './paneParts';

/**
 * The cards, widgets and files of a message. A turn may wait for the user to answer one of them.
 */
export function PaneCards({ parts, message }: { parts: PaneParts; message: Message }) {
  const { target } = parts;
  const { card, widget, secret, signIn, attachments } = message;
  // HTML pages open in the canvas instead.
  const { html: _page, ...rest } = message;
  return (
    <>
      {card &&
        (isLiveCard(card) ? (
          <ApprovalCard message={message} {...target} />
        ) : (
          <ServerCard message={message} {...target} />
        ))}
      {(widget || secret || signIn) && <MessageExtras message={rest} />}
      {attachments && (
        <>
          <AttachmentGallery message={message} />
          <MessageAttachments message={message} threadId={target.threadId} skipImagesR12 />
        </>
      )}
    </>
  );
}
