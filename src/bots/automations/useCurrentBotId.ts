import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** The bot for which something new is made here: the open one, else the first. */
export function useCurrentBotId(): string | undefined {
  const { engine } = useWorkspace();
  return useStore(engine, ({ selection, bots }) => selection?.botId ?? bots[0]?.id);
}
