export { ComposerForm } from './ComposerForm';
export {
  appendToDraft,
  getComposerState as composerStateOf,
  createComposerState,
  focusComposer,
  focusComposerOnDesktop as inviteToWrite,
  prependToDraft as returnToDraft,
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
export { useAttachments } from './useAttachments';
export { useSend } from './useSend';
