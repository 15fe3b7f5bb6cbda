/*
 * Lays out a list of notes beside an editor for the chosen one, for tabs that supply their own
 * notes and texts. The parent owns the choice: a click only reports the path through `onChoose`,
 * and the new `chosen` value then swaps the editor. The marks for unsaved text come from the
 * shared draft store, so they also appear on notes that are not open.
 */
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

export interface NoteTabProps {
  /** The path of the initially opened note. */
  initialPath: string | null;
  botId: string;
  /** Null while it loads. */
  listing: MemoryListing | null;
  isLoading: boolean;
  onSaved: () => void;
}

export interface NoteEntry {
  path: string;
  name: string;
}

interface NotePickerProps extends NoteTabProps {
  notes: NoteEntry[];
  chosen: string | null;
  onChoose: (path: string) => void;
  /** The data attribute that contains the path of a row. */
  rowAttribute: 'data-mem590-topic' | 'data-mem590-log';
  /** Shown instead of the editor while no note is selected. */
  hint: string;
  /**
   * Placed below the rows in the list column.
   */
  children?: ReactNode;
}

export function NotePicker(props: NotePickerProps) {
  const { botId, isLoading, onSaved, notes, chosen, onChoose, rowAttribute, hint, children } =
    props;
  const { t } = useI18n();
  // Subscribes to all drafts, as any row may need its mark. Each is looked up by bot and path
  // together, so the same path in another bot's memory does not count.
  const unsaved = useStore(drafts, (all) => all);
  // The editor is keyed by path and so starts anew for each note, and state of the previous note
  // cannot leak into the next one.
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
            {...{ [rowAttribute]: path }}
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
