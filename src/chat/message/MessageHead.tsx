import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { BrandMark } from '../../shell/kit/BrandMark';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { MessageTime } from './MessageTime';

/**
 * The picture of the bot that speaks: of the selected one, unless the message names another. Without
 * any it is the product's own.
 */
export function BotMark({ fromName, size = 30 }: { fromName?: string; size?: number }) {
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

/** What a bot is called where its messages carry no name of their own. */
export function useBotName(): string {
  const { engine } = useChat();
  return useStore(engine, (state) => state.selectedBot?.name) || 'Tolva';
}

/** Says whose work follows, where no message does it. */
export function MessageHead({ fromName, at }: { fromName?: string; at?: number }) {
  const botName = useBotName();
  return (
    <div className="message-head">
      <BotMark fromName={fromName} />
      <span className="message-author">{fromName || botName}</span>
      {at !== undefined && <MessageTime at={at} />}
    </div>
  );
}
