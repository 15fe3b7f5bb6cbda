import type { ReactNode } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { sidePanel } from '../../shell/stores/sidePanel';
import { DelegationPills } from '../activity/delegation/DelegationPills';
import { isExchangeFinished } from '../activity/delegation/exchanges';
import { CookingSteps } from '../activity/turns/CookingSteps';
import { useChat } from '../ChatParts';
import { useChatToolMode } from '../message/useFeedRows';
import { useTeammates } from './Teammates';

/** What the bot and its team do right now, and what to say to them, above the text field. */
export function AgentZone({ children }: { children: ReactNode }) {
  const { engine, view, feed } = useChat();
  const exchanges = useStore(view, (state) => state.exchanges);
  // The end of the conversation tells the same.
  const isEndHidden = useStore(feed.position, (state) => state.isJumpShown);
  const mode = useChatToolMode();
  const bots = useStore(engine, (state) => state.bots);
  const steps = useStore(engine, (state) => state.selectedToolSteps);
  const stepsByThread = useStore(engine, (state) => state.toolStepsByThread);
  const activityByThread = useStore(engine, (state) => state.liveActivityByThread);
  const isBusy = useStore(engine, (state) => state.busy);
  const teammates = useTeammates();
  const hasPills = !exchanges.every(isExchangeFinished) || teammates.length > 0;
  return (
    <div className="agent-zone-r17f" data-has-pills={hasPills || undefined}>
      <DelegationPills
        exchanges={exchanges}
        bots={bots}
        teammates={teammates}
        stepsByThread={stepsByThread}
        activityByThread={activityByThread}
        onOpenThread={engine.selectThread}
      />
      {children}
      {mode !== 'hidden' && isBusy && isEndHidden && (
        <CookingSteps
          steps={steps}
          busy={isBusy}
          onOpenActivity={sidePanel.openSidePanelActivity}
        />
      )}
    </div>
  );
}
