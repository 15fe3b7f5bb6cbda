/*
 * Fetches a backup of the current team from the engine and hands it to the browser as a JSON file,
 * above the same team map that the 'team' view shows. The useAction hook tracks the export, while
 * useProfileData tracks the loading of the map, so a failure of one does not appear as a failure
 * of the other.
 */
import { saveBlob } from '../../content/saveFile';
import { exportTeamBackup } from '../../engine/endpoints/team';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { TeamMap } from './TeamMap';
import { TeamHead } from './ToolsHead';
import { useProfileData } from './useProfileData';

const fileName = 'tolva-team-backup.json';

/** Exports the team as a file and shows its content. */
export function CreateTeamView() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const data = useProfileData();
  const { running, error, done, run } = useAction();
  // While an action runs, running is not null. This disables the button, so a second click cannot
  // start another export in the meantime.
  const busy = running !== null;
  const save = () =>
    run(
      'export',
      async () => {
        // The export must finish before saveBlob is called. If it fails, the await throws, no file
        // is saved, and the message appears through error.
        const team = await exportTeamBackup(engine.api);
        saveBlob(new Blob([JSON.stringify(team, null, 2)], { type: 'application/json' }), fileName);
      },
      t('Экспорт команды передан браузеру.'),
    );
  return (
    <>
      <TeamHead title={t('Экспорт команды')} data={data} />
      <section className="profile-tools__export">
        <p>
          {t(
            'Сохраните резервную копию текущей команды. Новое пространство на этом экране не создаётся.',
          )}
        </p>
        <Button variant="primary" disabled={busy} onClick={save}>
          {busy && <Spinner />}
          {t('Экспортировать команду')}
        </Button>
        {error && <p role="alert">{error}</p>}
        {done && <p role="status">{done}</p>}
      </section>
      <TeamMap data={data} />
    </>
  );
}
