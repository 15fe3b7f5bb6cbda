import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Returns the selected bot, or the first one. New automations belong to it. */
export function useCurrentBotId(): string | undefined {
  const { engine } = useWorkspace();
  return useStore(engine, ({ selection, bots }) => selection?.botId ?? bots[0]?.id);
}
