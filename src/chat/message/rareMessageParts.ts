/**
 * Parts that only few messages need. They load together, with the first message that needs one of
 * them.
 */

export { ToolActivityLine } from '../activity/ToolActivityLine';
export { AgentMessage } from '../activity/turnActivity/AgentMessage';
export { HandoffReplyPill } from '../activity/turnActivity/HandoffReplyPill';
export { ApprovalCard } from '../cards/ApprovalCard';
export { MessageExtras } from '../cards/MessageExtras';
export { ServerCard } from '../cards/ServerCard';
export { TurnChangesChip } from '../cards/TurnChangesChip';
export { UndoChangeCard } from '../cards/UndoChangeCard';
export { AttachmentGallery } from '../media/AttachmentGallery';
export { FileThumbs } from '../media/FileThumbs';
export { MessageAttachments } from '../media/MessageAttachments';
export { ProviderQuotaBanner } from '../readiness/ProviderQuotaBanner';
export { AnswerSources } from '../tools/messages/AnswerSources';
export { BranchSwitcher } from '../tools/messages/BranchSwitcher';
export { EditResendForm } from '../tools/messages/EditResendForm';
export { ReplyQuote } from '../tools/messages/ReplyQuote';
export { StoppedTools } from '../tools/messages/StoppedTools';
export { ActivityMessage } from './ActivityMessage';
export { FailedAnswerNote } from './FailedAnswerNote';
export { MessageCards } from './MessageCards';
export { ModelNotConnectedNote } from './ModelNotConnectedNote';
export { ScreenCard } from './ScreenCard';
