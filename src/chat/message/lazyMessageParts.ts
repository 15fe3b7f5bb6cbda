/*
 * Wraps parts of a message in lazyNamed, so that their code is requested by a dynamic import. Two
 * parts have a loader of their own, and the others share one module.
 */
import { lazyNamed } from '../../shell/kit/lazyNamed';

/**
 * A module is loaded once however often it is imported, so the first rare part that is needed
 * brings the code of the others with it.
 */
const loadRareParts = () => import('./rareMessageParts');

/** Parts of a message that load after its text. */
export const MessageButtons = lazyNamed(() => import('./MessageButtons'), 'MessageButtons');
/**
 * Has its own import, so this loader does not ask for the module of the rare parts.
 */
export const ReasoningBlock = lazyNamed(
  () => import('../tools/messages/ReasoningBlock'),
  'ReasoningBlock',
);
/**
 * The string has to match the name of an export in rareMessageParts. A part that is renamed there
 * needs the new name here as well.
 */
export const MessageCards = lazyNamed(loadRareParts, 'MessageCards');
export const FailedAnswerNote = lazyNamed(loadRareParts, 'FailedAnswerNote');
export const ModelNotConnectedNote = lazyNamed(loadRareParts, 'ModelNotConnectedNote');
export const ActivityMessage = lazyNamed(loadRareParts, 'ActivityMessage');
export const ScreenCard = lazyNamed(loadRareParts, 'ScreenCard');
export const ToolActivityLine = lazyNamed(loadRareParts, 'ToolActivityLine');
export const AgentMessage = lazyNamed(loadRareParts, 'AgentMessage');
export const HandoffReplyPill = lazyNamed(loadRareParts, 'HandoffReplyPill');
export const TurnChangesChip = lazyNamed(loadRareParts, 'TurnChangesChip');
export const ProviderQuotaBanner = lazyNamed(loadRareParts, 'ProviderQuotaBanner');
export const ApprovalCard = lazyNamed(loadRareParts, 'ApprovalCard');
export const ServerCard = lazyNamed(loadRareParts, 'ServerCard');
export const UndoChangeCard = lazyNamed(loadRareParts, 'UndoChangeCard');
export const MessageExtras = lazyNamed(loadRareParts, 'MessageExtras');
export const AttachmentGallery = lazyNamed(loadRareParts, 'AttachmentGallery');
export const MessageAttachments = lazyNamed(loadRareParts, 'MessageAttachments');
export const FileThumbs = lazyNamed(loadRareParts, 'FileThumbs');
export const ReplyQuote = lazyNamed(loadRareParts, 'ReplyQuote');
export const StoppedTools = lazyNamed(loadRareParts, 'StoppedTools');
export const EditResendForm = lazyNamed(loadRareParts, 'EditResendForm');
export const BranchSwitcher = lazyNamed(loadRareParts, 'BranchSwitcher');
export const AnswerSources = lazyNamed(loadRareParts, 'AnswerSources');
