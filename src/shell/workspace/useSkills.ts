import { useEffect, useState } from 'react';
import { addSkillSource, addSkillText } from '../../engine/endpoints/skills';
import type { Skill } from '../../engine/records/workspaceTypes';
import type { EngineState } from '../engineState/types';
import { useAction } from '../kit/useAction';
import { useStore } from '../kit/useStore';
import type { WorkspaceStore } from '../stores/types';

export interface NewSkill {
  source: string;
  name: string;
  text: string;
}

/** A skill needs a source, or else a name and a text. */
export const isCompleteSkill = ({ source, name, text }: NewSkill) =>
  source.trim() !== '' || (name.trim() !== '' && text.trim() !== '');

/**
 * The store clears its list while it loads. This hook keeps the previous list until the response
 * arrives.
 */
function useStableSkills(
  workspaceStore: WorkspaceStore,
  owner: string,
  isLoading: boolean,
): Skill[] {
  const skills = useStore(workspaceStore, (state) => state.skills);
  const [last, setLast] = useState({ owner, skills });
  if (isLoading) return last.owner === owner ? last.skills : [];
  if (last.owner !== owner || last.skills !== skills) setLast({ owner, skills });
  return skills;
}

/** Provides the skills of the selected bot, and the actions that change them one at a time. */
export function useSkills(engine: EngineState, workspaceStore: WorkspaceStore) {
  const botId = useStore(engine, (state) => state.selectedBot?.id ?? '');
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const storeError = useStore(workspaceStore, (state) => state.skillsError);
  const owner = `${botId} ${threadId}`;
  const [attempt, setAttempt] = useState(0);
  const wanted = `${owner} ${attempt}`;
  const [loaded, setLoaded] = useState<string | null>(null);
  /** `busy` is the name of the skill that is being switched on or off, or "adding". */
  const { running: busy, run, error } = useAction();

  useEffect(() => {
    if (!botId) return;
    let isCurrent = true;
    workspaceStore.loadSkills(botId, threadId).then(() => isCurrent && setLoaded(wanted));
    return () => {
      isCurrent = false;
    };
  }, [botId, threadId, wanted, workspaceStore]);

  const isLoading = botId !== '' && loaded !== wanted;
  const skills = useStableSkills(workspaceStore, owner, isLoading || busy !== null);

  return {
    skills,
    isLoading,
    busy,
    error,
    loadError: storeError,
    retry: () => setAttempt(attempt + 1),
    toggle: ({ name, enabled }: Skill) =>
      run(name, () => workspaceStore.setSkillEnabled(botId, name, !enabled, threadId)),
    add: ({ source, name, text }: NewSkill) =>
      run('adding', async () => {
        if (source.trim()) await addSkillSource(engine.api, botId, source.trim());
        else await addSkillText(engine.api, botId, name.trim(), text.trim());
        await workspaceStore.loadSkills(botId, threadId);
      }),
  };
}
