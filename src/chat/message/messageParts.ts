/*
 * Declares the message parts as lazy components, so that importing this module does not itself
 * import their code. Each part pairs a loader with the name of the export to take from the loaded
 * module. The tool row and the reasoning block have loaders of their own, while the other parts
 * share one loader and so arrive together.
 */
import { lazyNamed } from '../../shell/kit/lazyNamed';

/**
 * Stays a function, because a bare `import()` here would start the download as soon as this module
 * is evaluated. Repeated calls give the same module, so sharing it costs one load.
 */
const rareParts = () => import('./rareParts');

/** What the words can be read without. */
export const MessageToolRow = lazyNamed(() => import('./MessageToolRow'), 'MessageToolRow');
/**
 * Has its own import, so showing reasoning does not pull in the rare parts.
 */
export const ReasoningBlock = lazyNamed(
  () => import('../tools/messages/ReasoningBlock'),
  'ReasoningBlock',
);
export const MessageCards = lazyNamed(rareParts, 'MessageCards');
export const FailedEnd = lazyNamed(rareParts, 'FailedEnd');
export const AuthNote = lazyNamed(rareParts, 'AuthNote');
export const ActivityMessage = lazyNamed(rareParts, 'ActivityMessage');
export const ScreenCard = lazyNamed(rareParts, 'ScreenCard');
export const ToolActivityLine = lazyNamed(rareParts, 'ToolActivityLine');
export const AgentMessage = lazyNamed(rareParts, 'AgentMessage');
export const HandoffReplyPill = lazyNamed(rareParts, 'HandoffReplyPill');
export const TurnChangesChip = lazyNamed(rareParts, 'TurnChangesChip');
export const ProviderQuotaBanner = lazyNamed(rareParts, 'ProviderQuotaBanner');
export const ApprovalCard = lazyNamed(rareParts, 'ApprovalCard');
export const ServerCard = lazyNamed(rareParts, 'ServerCard');
export const UndoChangeCard = lazyNamed(rareParts, 'UndoChangeCard');
export const MessageExtras = lazyNamed(rareParts, 'MessageExtras');
export const AttachmentGallery = lazyNamed(rareParts, 'AttachmentGallery');
export const MessageAttachments = lazyNamed(rareParts, 'MessageAttachments');
export const FileThumbs = lazyNamed(rareParts, 'FileThumbs');
export const ReplyQuote = lazyNamed(rareParts, 'ReplyQuote');
export const StoppedTools = lazyNamed(rareParts, 'StoppedTools');
export const EditResendForm = lazyNamed(rareParts, 'EditResendForm');
export const BranchSwitcher = lazyNamed(rareParts, 'BranchSwitcher');
export const AnswerSources = lazyNamed(rareParts, 'AnswerSources');
