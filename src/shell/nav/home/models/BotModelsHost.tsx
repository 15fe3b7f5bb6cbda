/*
 * Waits for a page event that names a bot and shows that bot's models sheet until it is closed.
 * Only the id is kept; the bot itself is read from the engine state, so the sheet follows its
 * changes and disappears if the bot does.
 */
import { useEffect, useState } from 'react';
import { hear } from '../../../../engine/pageEvents';
import { asRecord } from '../../../../engine/records/coerce';
import { useStore } from '../../../kit/useStore';
import { useWorkspace } from '../../../screens/useWorkspace';
import { BotModelsSheet } from './BotModelsSheet';

/** Shows the models of a bot over any screen that asks for them with `tolva:open-bot-models`. */
export function BotModelsHost() {
  const { engine, ways } = useWorkspace();
  const { onConnectAI, onOpenBotSettings } = ways;
  // Stays `unknown` because it comes unchecked from the event. An id that matches no bot shows
  // nothing.
  const [botId, setBotId] = useState<unknown>(null);
  const bot = useStore(engine, (state) => state.bots.find(({ id }) => id === botId));
  useEffect(
    () =>
      hear('tolva:open-bot-models', (detail, event) => {
        // Tells the sender that somebody answers.
        event.preventDefault();
        setBotId(asRecord(detail).botId);
      }),
    [],
  );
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
