/*
 * Lists the routines of one bot and opens the editor for a new or an existing one. On mount it
 * asks the engine to load the routines, and the list, the error and the loaded flag then arrive
 * through the store. An error takes the place of the list.
 */
import { CalendarClock, Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Routine } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { EmptyState } from '../../../shell/kit/EmptyState';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ProfileSection } from './ProfileSection';
import { RoutineRow } from './RoutineRow';

export function RoutinesSection({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const routines = useStore(engine, (state) => state.routines);
  const error = useStore(engine, (state) => state.sectionErrors.routines);
  // The empty state waits for this flag, so the section does not claim that the bot has no
  // routines before they have been loaded.
  const isLoaded = useStore(engine, (state) => state.loadedSections.routines);
  // Null means that the editor is closed, { routine: null } that it creates a routine, and {
  // routine } that it edits one. The wrapper object is what keeps "closed" and "new" apart, and it
  // is spread into the editor's props.
  const [edited, setEdited] = useState<{ routine: Routine | null } | null>(null);
  // The store holds the routines of different bots together.
  const botRoutines = routines.filter((routine) => routine.botId === botId);
  const closeEditor = () => setEdited(null);
  // Runs again when the connection comes back, so the routines are also reloaded after a
  // disconnect.
  useEffect(() => {
    if (isConnected) void engine.loadSection('routines');
  }, [isConnected, engine]);
  return (
    <ProfileSection
      title={t('mig.cat_routines')}
      action={
        <Button size="sm" onClick={() => setEdited({ routine: null })}>
          <Plus size={14} aria-hidden="true" />
          {t('Создать рутину')}
        </Button>
      }
    >
      {error ? (
        <p className="form-error" role="alert">
          {error}
        </p>
      ) : botRoutines.length === 0 ? (
        isLoaded && (
          <EmptyState
            compact
            icon={<CalendarClock />}
            title={t('У этого бота нет рутин')}
            description={t('Создайте повторяющуюся задачу или запустите её вручную.')}
          />
        )
      ) : (
        <div className="rows">
          {botRoutines.map((routine) => (
            <RoutineRow key={routine.id} routine={routine} onEdit={() => setEdited({ routine })} />
          ))}
        </div>
      )}
      {edited && (
        <Screen
          name="RoutineEditorModal"
          as="window"
          onClose={closeEditor}
          props={{ ...edited, botId, onClose: closeEditor, onSaved: closeEditor }}
        />
      )}
    </ProfileSection>
  );
}
