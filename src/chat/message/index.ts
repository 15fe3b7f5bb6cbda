export { ChatMessageItem } from './ChatMessageItem';
export type { FeedRow } from './feedRows';
export { formatClock } from './formatTime';
export { BotMark, MessageHead, useBotName } from './MessageHead';
export { QueuedMessage } from './QueuedMessage';
export { useChatToolMode, useFeedRows } from './useFeedRows';
