import { BotInstructions } from '../../bots/manage/instructions/BotInstructions';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** What the selected bot is called and told. */
export function InstructionsView() {
  const bot = useStore(useWorkspace().engine, (state) => state.selectedBot);
  return bot && <BotInstructions key={bot.id} bot={bot} />;
}
