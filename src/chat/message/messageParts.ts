import { lazyNamed } from '../lazyNamed';

/** What the words can be read without. Each part is loaded with the first message that needs it. */
export const MessageToolRow = lazyNamed(() => import('./MessageToolRow'), 'MessageToolRow');
export const MessageCards = lazyNamed(() => import('./MessageCards'), 'MessageCards');
export const AuthNote = lazyNamed(() => import('./AuthNote'), 'AuthNote');
export const ActivityMessage = lazyNamed(() => import('./ActivityMessage'), 'ActivityMessage');
export const ScreenCard = lazyNamed(() => import('./ScreenCard'), 'ScreenCard');
export const ToolActivityLine = lazyNamed(
  () => import('../activity/ToolActivityLine'),
  'ToolActivityLine',
);
export const AgentMessage = lazyNamed(
  () => import('../activity/turns/AgentMessage'),
  'AgentMessage',
);
export const HandoffReplyPill = lazyNamed(
  () => import('../activity/turns/HandoffReplyPill'),
  'HandoffReplyPill',
);
export const TurnChangesChip = lazyNamed(
  () => import('../cards/TurnChangesChip'),
  'TurnChangesChip',
);
export const ProviderQuotaBanner = lazyNamed(
  () => import('../readiness/ProviderQuotaBanner'),
  'ProviderQuotaBanner',
);
export const ApprovalCard = lazyNamed(() => import('../cards/ApprovalCard'), 'ApprovalCard');
export const ServerCard = lazyNamed(() => import('../cards/ServerCard'), 'ServerCard');
export const UndoChangeCard = lazyNamed(() => import('../cards/UndoChangeCard'), 'UndoChangeCard');
export const MessageExtras = lazyNamed(() => import('../cards/MessageExtras'), 'MessageExtras');
export const AttachmentGallery = lazyNamed(
  () => import('../media/AttachmentGallery'),
  'AttachmentGallery',
);
export const MessageAttachments = lazyNamed(
  () => import('../media/MessageAttachments'),
  'MessageAttachments',
);
export const FileThumbs = lazyNamed(() => import('../media/FileThumbs'), 'FileThumbs');
export const ReplyQuote = lazyNamed(() => import('../tools/messages/ReplyQuote'), 'ReplyQuote');
export const StoppedTools = lazyNamed(
  () => import('../tools/messages/StoppedTools'),
  'StoppedTools',
);
export const ReasoningBlock = lazyNamed(
  () => import('../tools/messages/ReasoningBlock'),
  'ReasoningBlock',
);
export const EditResendForm = lazyNamed(
  () => import('../tools/messages/EditResendForm'),
  'EditResendForm',
);
export const BranchSwitcher = lazyNamed(
  () => import('../tools/messages/BranchSwitcher'),
  'BranchSwitcher',
);
export const AnswerSources = lazyNamed(
  () => import('../tools/messages/AnswerSources'),
  'AnswerSources',
);
