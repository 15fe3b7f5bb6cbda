import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { latestRunningStepTitle } from './botReply';

/** Returns what the bot is doing in a thread. This is known only for the open thread. */
export function useBotActivity(threadId: string | undefined) {
  const { engine } = useWorkspace();
  const isOpen = useStore(engine, ({ selection }) => selection?.threadId === threadId);
  const isBusy = useStore(engine, ({ busy }) => busy);
  const doing = useStore(
    engine,
    (state) => latestRunningStepTitle(state.selectedToolSteps) ?? state.liveActivity,
  );
  return isOpen ? { isBusy, doing } : { isBusy: false, doing: undefined };
}
