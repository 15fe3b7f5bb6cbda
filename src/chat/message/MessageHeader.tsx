import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { BrandMark } from '../../shell/kit/BrandMark';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/**
 * The avatar of the bot that wrote a message. This is the selected bot, unless the message names
 * another one. Without a bot, the product's logo is shown.
 */
export function BotAvatar({ fromName, size = 30 }: { fromName?: string; size?: number }) {
  const { engine } = useChat();
  const bot = useStore(engine, ({ selectedBot, bots }) =>
    fromName && fromName !== selectedBot?.name
      ? bots.find(({ name }) => name === fromName)
      : selectedBot,
  );
  return (
    <span className="message-mark">
      {bot ? <ChatMascot bot={bot} size={size} /> : <BrandMark small />}
    </span>
  );
}

/** The bot's display name for messages that contain no name. */
export function useBotName(): string {
  const { engine } = useChat();
  return useStore(engine, (state) => state.selectedBot?.name) || 'Tolva';
}

/** Names the author above tool steps, which show no name themselves. */
export function MessageHeader({ fromName }: { fromName?: string }) {
  const botName = useBotName();
  return (
    <div className="message-head">
      <BotAvatar fromName={fromName} />
      <span className="message-author">{fromName || botName}</span>
    </div>
  );
}
