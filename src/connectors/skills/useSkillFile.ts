import { useRef, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { getBotSkillText, getLibrarySkillText } from '../../engine/endpoints/skillsLibrary';
import { failureNotice, type SkillsMcp } from '../useSkillsMcp';

interface OpenFile {
  /** The bot that has the skill, or null for the shared library. */
  botId: string | null;
  name: string;
  /** Null while the file loads. */
  text: string | null;
  /** The edited text, or null while the file is not being edited. */
  draft: string | null;
}

/** State of the open SKILL.md file. Only one file is open at a time. */
export function useSkillFile({ api, setNotice }: SkillsMcp) {
  const [file, setFile] = useState<OpenFile | null>(null);
  const latestFile = useRef<OpenFile | null>(null);

  const updateFile = (next: OpenFile | null) => {
    latestFile.current = next;
    setFile(next);
  };

  async function open(botId: string | null, name: string): Promise<void> {
    const opened = { botId, name, text: null, draft: null };
    updateFile(opened);
    const request = botId ? getBotSkillText(api, botId, name) : getLibrarySkillText(api, name);
    const result = await offlineAsFailure(request);
    if (latestFile.current !== opened) return;
    if (result.ok) return updateFile({ ...opened, text: result.value });
    // Closes the viewer after an error. An empty editor would let the user overwrite the skill
    // with an empty file.
    updateFile(null);
    setNotice(failureNotice(result));
  }

  return {
    open,
    close: () => updateFile(null),
    /** The draft is stored here, because the list may unmount while it reloads. */
    setDraft: (draft: string | null) => file && updateFile({ ...file, draft }),
    /** Returns the open file if it belongs to this bot, or to the library for null. */
    getOpenFile: (botId: string | null) => (file?.botId === botId ? file : null),
  };
}

export type SkillFile = ReturnType<typeof useSkillFile>;
