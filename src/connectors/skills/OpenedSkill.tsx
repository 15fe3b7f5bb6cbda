import type { SkillsMcp } from '../useSkillsMcp';
import { SkillFileViewer } from './SkillFileViewer';
import { getRowAttribute } from './SkillRow';
import type { SkillFile } from './useSkillFile';

interface OpenedSkillProps {
  page: SkillsMcp;
  file: SkillFile;
  /** The bot whose skills are listed, or null for the shared library. */
  botId: string | null;
  /** Undefined for read-only files. */
  onSave?: (name: string, text: string) => void;
}

/** Shows the open skill file below the list that contains the skill. */
export function OpenedSkill({ page, file, botId, onSave }: OpenedSkillProps) {
  const opened = file.getOpenFile(botId);
  if (!opened) return null;
  const { name, text, draft } = opened;
  return (
    <SkillFileViewer
      key={name}
      title={name}
      text={text}
      draft={draft}
      busy={page.busy !== null}
      isSaving={page.busy === 'skill-save'}
      onDraftChange={file.setDraft}
      onSave={onSave && ((edited) => onSave(name, edited))}
      onClose={() => {
        file.close();
        page.focusNext(`[${getRowAttribute(botId)}=${JSON.stringify(name)}] button`);
      }}
    />
  );
}
