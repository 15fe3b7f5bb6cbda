import { useRef, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { getBotSkillText, getLibrarySkillText } from '../../engine/endpoints/skillsLibrary';
import { failureNotice, type SkillsMcp } from '../useSkillsMcp';

interface OpenFile {
  /** The bot whose skill it is; null for the library. */
  botId: string | null;
  name: string;
  /** Null while it loads. */
  text: string | null;
  /** What the user makes of it; null while it is only read. */
  draft: string | null;
}

/** The one SKILL.md that is open. */
export function useSkillFile({ api, setNotice }: SkillsMcp) {
  const [file, setFile] = useState<OpenFile | null>(null);
  const latest = useRef<OpenFile | null>(null);

  const show = (next: OpenFile | null) => {
    latest.current = next;
    setFile(next);
  };

  async function open(botId: string | null, name: string): Promise<void> {
    const opened = { botId, name, text: null, draft: null };
    show(opened);
    const reading = botId ? getBotSkillText(api, botId, name) : getLibrarySkillText(api, name);
    const result = await offlineAsFailure(reading);
    if (latest.current !== opened) return;
    if (result.ok) return show({ ...opened, text: result.value });
    // An empty page would say that the skill is empty, and offer to save it so.
    show(null);
    setNotice(failureNotice(result));
  }

  return {
    open,
    close: () => show(null),
    /** The draft lives here: the list around it may go and come back. */
    write: (draft: string | null) => file && show({ ...file, draft }),
    /** The open file, if it belongs to this list. */
    of: (botId: string | null) => (file?.botId === botId ? file : null),
  };
}

export type SkillFile = ReturnType<typeof useSkillFile>;
