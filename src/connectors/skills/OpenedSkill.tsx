import type { SkillsMcp } from '../useSkillsMcp';
import { SkillFileViewer } from './SkillFileViewer';
import { rowMark } from './SkillRow';
import type { SkillFile } from './useSkillFile';

interface OpenedSkillProps {
  page: SkillsMcp;
  file: SkillFile;
  /** The bot whose skills are listed above; null for the library. */
  botId: string | null;
  /** Absent where the files can only be read. */
  onSave?: (name: string, text: string) => void;
}

/** The file of a skill below its list, while one is open. */
export function OpenedSkill({ page, file, botId, onSave }: OpenedSkillProps) {
  const opened = file.of(botId);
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
      onWrite={file.write}
      onSave={onSave && ((edited) => onSave(name, edited))}
      onClose={() => {
        file.close();
        page.focusNext(`[${rowMark(botId)}=${JSON.stringify(name)}] button`);
      }}
    />
  );
}
