import { FileText } from 'lucide-react';
import type { ReactNode } from 'react';
import type { MemoryListing } from '../../engine/endpoints/memory';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { Skeleton } from '../../shell/kit/Skeleton';
import { useStore } from '../../shell/kit/useStore';
import { draftKey, drafts } from './drafts';
import { MemoryFileEditor } from './MemoryFileEditor';

/** What each tab with notes is given. */
export interface NotesProps {
  /** The note to begin with. */
  sought: string | null;
  botId: string;
  /** Null before the first answer. */
  listing: MemoryListing | null;
  isLoading: boolean;
  onSaved: () => void;
}

export interface ChosenNote {
  path: string;
  name: string;
}

interface NoteChooserProps extends NotesProps {
  notes: ChosenNote[];
  chosen: string | null;
  onChoose: (path: string) => void;
  /** The attribute that names the path of a row. */
  mark: 'data-mem590-topic' | 'data-mem590-log';
  /** Stands in the place of the editor until a note is chosen. */
  hint: string;
  /** Stands below the list. */
  children?: ReactNode;
}

/** Notes on the left, the chosen one on the right. */
export function NoteChooser(props: NoteChooserProps) {
  const { botId, isLoading, onSaved, notes, chosen, onChoose, mark, hint, children } = props;
  const { t } = useI18n();
  const unsaved = useStore(drafts, (all) => all);
  return (
    <div className="mem590-split">
      <div className="mem590-split__list">
        {isLoading && <Skeleton label={t('Читаем память')} />}
        {notes.map(({ path, name }) => (
          <Row
            key={path}
            isCompact
            title={name}
            aside={
              unsaved[draftKey(botId, path)] && <Pill tone="warning">{t('не сохранено')}</Pill>
            }
            isSelected={path === chosen}
            press={{ onClick: () => onChoose(path) }}
            {...{ [mark]: path }}
          />
        ))}
        {children}
      </div>
      {chosen ? (
        <MemoryFileEditor key={chosen} botId={botId} path={chosen} onSaved={onSaved} />
      ) : (
        <EmptyState compact icon={<FileText />} title={hint} />
      )}
    </div>
  );
}
