import { useEffect, useState } from 'react';
import { asRecord } from '../../../../engine/records/coerce';
import { useStore } from '../../../kit/useStore';
import { useWorkspace } from '../../../screens/useWorkspace';
import { BotModelsSheet } from './BotModelsSheet';

/** Shows the models of a bot over any screen that asks for them with `tolva:open-bot-models`. */
export function BotModelsHost() {
  const { engine, ways } = useWorkspace();
  const { onConnectAI, onOpenBotSettings } = ways;
  const [botId, setBotId] = useState<unknown>(null);
  const bot = useStore(engine, (state) => state.bots.find(({ id }) => id === botId));
  useEffect(() => {
    const open = (event: Event) => {
      // Tells the sender that somebody answers.
      event.preventDefault();
      setBotId(asRecord((event as CustomEvent).detail).botId);
    };
    window.addEventListener('tolva:open-bot-models', open);
    return () => window.removeEventListener('tolva:open-bot-models', open);
  }, []);
  if (!bot) return null;
  return (
    <div className="mv4-models-over">
      <BotModelsSheet
        bot={bot}
        onClose={() => setBotId(null)}
        onConnectAI={onConnectAI}
        onOpenBotSettings={onOpenBotSettings && (() => onOpenBotSettings(bot.id))}
      />
    </div>
  );
}
