import { BotInstructions } from '../../bots/manage/instructions/BotInstructions';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Edits the name and the instructions of the selected bot. */
export function InstructionsView() {
  const bot = useStore(useWorkspace().engine, (state) => state.selectedBot);
  return bot && <BotInstructions key={bot.id} bot={bot} />;
}
