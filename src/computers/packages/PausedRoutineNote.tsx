/*
 * Shows a banner while status.pausedRoutine is set, and sends the resume request when its button
 * is pressed. The component keeps no copy of the status: after a successful request it hands a
 * changed one to onChanged, and the banner goes away once the parent passes that status back. The
 * outer frame stays mounted throughout, so the result text can take the banner's place.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import type { PackageStatus, PausedRoutine } from './packageRecords';
import { resumeRoutine } from './packagesApi';

interface PausedRoutineNoteProps {
  status: PackageStatus;
  computerId: string;
  onChanged: (status: PackageStatus) => void;
}

/**
 * Names the routine that was paused because it repeated itself and spent too much, with a button
 * that resumes it.
 */
export function PausedRoutineNote({ status, computerId, onChanged }: PausedRoutineNoteProps) {
  const { t, language } = useI18n();
  const { running, error, done, run } = useAction();
  const frame = useFocusAfterBusy(running !== null);
  const { pausedRoutine } = status;

  const resume = ({ routineId }: PausedRoutine) =>
    run(
      'resume',
      async () => {
        await resumeRoutine(computerId, routineId);
        // Reached only if resumeRoutine did not throw. The success text needs both done and an
        // empty pausedRoutine, so it stays hidden until the parent stores this status.
        onChanged({ ...status, pausedRoutine: null });
      },
      t('Рутина снова работает'),
    );

  return (
    <div ref={frame} tabIndex={-1} className="seq66-paused">
      {pausedRoutine && (
        <div className="seq66-guard" role="status" data-seq66-guard="">
          <p>
            {t(
              'Мы остановили одну рутину, «{value0}»: она ходила по кругу и тратила лишнее. Остальное работает.',
              { value0: pausedRoutine.name[language] },
            )}
          </p>
          <Button size="sm" disabled={running !== null} onClick={() => resume(pausedRoutine)}>
            {t('Возобновить')}
          </Button>
        </div>
      )}
      {(error || (done && !pausedRoutine)) && (
        <p role="status">{error ? t('Не получилось возобновить. Попробуй ещё раз.') : done}</p>
      )}
    </div>
  );
}
