import type { Message } from '../../engine/records/types';
import { isLiveCard } from '../cards/isLiveCard';
import {
  ApprovalCard,
  AttachmentGallery,
  MessageAttachments,
  MessageExtras,
  ServerCard,
} from '../message/messageParts';
import type { PaneParts } from './paneParts';

/** What the bot asks for and hands over. Without it a turn in the pane would wait unseen. */
export function PaneCards({ parts, message }: { parts: PaneParts; message: Message }) {
  const { target } = parts;
  const { card, widget, secret, signIn, attachments } = message;
  // A page has a place of its own in the canvas.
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
