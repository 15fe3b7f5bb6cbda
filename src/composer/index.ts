export { ComposerForm } from './ComposerForm';
export {
  appendToDraft,
  createComposerState,
  focusComposer,
  focusComposerOnDesktop,
  getComposerState,
  prependToDraft,
  setDraft,
} from './composerState';
export type { Outbox, OutboxItem } from './outbox/types';
export { useOutbox } from './outbox/useOutbox';
export type {
  Attachments,
  ComposerParts,
  ComposerState,
  MarkupTarget,
  Sending,
} from './types';
export { useAttachments, useSend } from './useSend';
