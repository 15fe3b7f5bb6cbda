/*
 * Shows the delegation pills and the tool steps from live values of the engine and the view. The
 * pills get the steps and activity by thread, while `CookingSteps` gets only `selectedToolSteps`.
 * The tool mode 'hidden' removes the steps but leaves the pills in place.
 */
import { useStore } from '../../shell/kit/useStore';
import { sidePanel } from '../../shell/stores/sidePanel';
import { DelegationPills } from '../activity/delegation/DelegationPills';
import { CookingSteps } from '../activity/turnActivity/CookingSteps';
import { useChat } from '../ChatParts';
import { useEffectiveToolMode } from '../message/useFeedRows';
import { useTeammates } from './TeammatesWorking';

/** The activity of the bot and its teammates, above the composer. */
export function AgentZone() {
  const { engine, view } = useChat();
  const exchanges = useStore(view, (state) => state.exchanges);
  const mode = useEffectiveToolMode();
  const bots = useStore(engine, (state) => state.bots);
  const steps = useStore(engine, (state) => state.selectedToolSteps);
  const stepsByThread = useStore(engine, (state) => state.toolStepsByThread);
  const activityByThread = useStore(engine, (state) => state.liveActivityByThread);
  const isBusy = useStore(engine, (state) => state.busy);
  const teammates = useTeammates();
  // Below, `|| undefined` makes React leave the attribute out when both lists are empty. A plain
  // `false` would be written as the text "false", and a selector for `[data-has-pills]` would
  // still match.
  const hasPills = exchanges.length > 0 || teammates.length > 0;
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
      {mode !== 'hidden' && (
        <CookingSteps
          steps={steps}
          busy={isBusy}
          onOpenActivity={sidePanel.openSidePanelActivity}
        />
      )}
    </div>
  );
}
