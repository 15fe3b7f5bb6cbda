/*
 * Wraps the access level choice for use outside a single conversation, with the scope fixed to the
 * whole bot. It gathers the bot's state into `places`, which both the choice hook and the radio
 * group read, and shows the result of the choice beneath them.
 */
import { effectiveApprovalMode, effectiveSurface } from '../../engine/computerGuards';
import type { Bot } from '../../engine/records/types';
import { instanceOfSelection, taskOfThread } from '../../shell/engineState/screen/surfaceRules';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { reveal } from '../../shell/kit/reveal';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AccessLevel } from './AccessLevel';
import { SurfaceChoiceResult } from './SurfaceChoiceResult';
import { useSurfaceChoice } from './useSurfaceChoice';
import './SurfacePicker.css';

/** Selects whether a bot asks for approval, for all its threads. */
export function BotAccessLevel({ bot }: { bot: Bot }) {
  const instances = useStore(useWorkspace().engine, (state) => state.instances);
  // The choice hook and the guard work with a thread even in bot scope, so the bot's main one is
  // used.
  const threadId = getMainThreadId(bot);
  const thread = taskOfThread(bot, threadId);
  const mode = effectiveApprovalMode(bot);
  // `mode` and `ownMode` are the same here because a bot has no level above it to inherit from; a
  // null `ownMode` occurs only for threads.
  const places = {
    bot,
    thread,
    instance: instanceOfSelection(bot, thread, instances),
    mode,
    ownMode: mode,
    current: effectiveSurface(bot),
  };
  const choice = useSurfaceChoice(places, threadId, 'bot');
  return (
    <div ref={reveal} className="surface-panel">
      <AccessLevel places={places} threadId={threadId} scope="bot" choice={choice} />
      <SurfaceChoiceResult choice={choice} />
    </div>
  );
}
