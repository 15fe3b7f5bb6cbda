import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { latestRunningStepTitle } from './botReply';

/** What the bot does in a thread. It is known only of the one that is open. */
export function useBotWork(threadId: string | undefined) {
  const { engine } = useWorkspace();
  const isOpen = useStore(engine, ({ selection }) => selection?.threadId === threadId);
  const isBusy = useStore(engine, ({ busy }) => busy);
  const doing = useStore(
    engine,
    (state) => latestRunningStepTitle(state.selectedToolSteps) ?? state.liveActivity,
  );
  return isOpen ? { isBusy, doing } : { isBusy: false, doing: undefined };
}
