export { formatClock } from '../../i18n/formatTime';
export { ChatMessageItem } from './ChatMessageItem';
export type { FeedRow } from './feedRows';
export { BotMark, MessageHead, useBotName } from './MessageHead';
export { QueuedMessage } from './QueuedMessage';
export { useChatToolMode, useFeedRows } from './useFeedRows';
