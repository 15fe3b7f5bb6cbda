/*
 * Shows an installation that is under way or has ended: a heading, a progress bar, one row per
 * layer, a note about a paused routine and the first steps. The data comes from the `status` prop,
 * and the view does not poll by itself. Resuming a routine is the one change made here, and it
 * goes back to the parent as an updated status through `onChanged`. The row texts and marks come
 * from `describeLayer`, which looks at the layer, the whole status and the computer together.
 */
import { Check, CircleAlert, Dot, type LucideIcon } from 'lucide-react';
import { useRef } from 'react';
import { findPackage } from '../../engine/computers/builtinPackages';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';
import type { ComputerRecord } from '../shared/computerRecord';
import { describeLayer, formatLayerName } from './describeLayer';
import { FirstSteps } from './FirstSteps';
import type {
  PackageLayer,
  PackageLayerStatus,
  PackageStatus,
  PausedRoutine,
} from './packageRecords';
import { resumeRoutine } from './packagesApi';
import './packages.css';

interface PausedRoutineNoteProps {
  status: PackageStatus;
  computerId: string;
  /**
   * Receives a complete status, not just the changed field, because the parent replaces the one it
   * holds.
   */
  onChanged: (status: PackageStatus) => void;
}

/**
 * Names the routine that was paused because it repeated itself and spent too much, with a button
 * that resumes it.
 */
function PausedRoutineNote({ status, computerId, onChanged }: PausedRoutineNoteProps) {
  const { t, language } = useI18n();
  const { running, error, done, run } = useAction();
  const frame = useFocusAfterBusy(running !== null);
  // Null when no routine is paused. The component stays mounted even then, because it still has to
  // show the message after a successful resume.
  const { pausedRoutine } = status;

  // Takes the routine as an argument, so the non-null check in the markup is enough for the types.
  const resume = ({ routineId }: PausedRoutine) =>
    run(
      'resume',
      async () => {
        // If this rejects, the line below is not reached, so the note and its button stay and the
        // user can try again.
        await resumeRoutine(computerId, routineId);
        // Clears the routine locally instead of reading the status again, so the note disappears
        // at once.
        onChanged({ ...status, pausedRoutine: null });
      },
      t('Рутина снова работает'),
    );

  // The outer element is rendered even when it has no content. The button inside it vanishes after
  // success, and the frame must still be there to take the focus. The success text is held back
  // while a routine is paused, so an old message does not appear beside a new pause.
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

interface PackageProgressProps {
  status: PackageStatus;
  computer: ComputerRecord;
  /**
   * Gets the status without the paused routine after a resume, and passes it on to the owner of
   * the state.
   */
  onChanged: (status: PackageStatus) => void;
  onOpenScreen: () => void;
  onOpenFiles: () => void;
  onChangePackage: () => void;
}

/**
 * Shows how far a package is installed, with the status of each of its parts ("layers"), and then
 * the first steps.
 */
export function PackageProgress(props: PackageProgressProps) {
  const { status, computer, onChanged, onOpenScreen, onOpenFiles, onChangePackage } = props;
  const { t, language } = useI18n();
  const frame = useRef<HTMLElement>(null);
  // This view replaces the picker in which the user pressed a button, so that button is gone. The
  // section has a `tabIndex` of -1 so that it can hold the focus instead.
  useInheritFocus(frame);
  // While this is true, the button for picking another package is hidden, so a second installation
  // cannot be started from here during the first.
  const isApplying = status.status === 'applying';
  const value0 = findPackage(status.packageId)?.title[language] ?? '';
  // Used once the installation is no longer applying. A status other than failed then reads as
  // ready.
  const endedTitle =
    status.status === 'failed'
      ? t('Набор настроен не полностью')
      : t('«{value0}» готов', { value0 });
  // The status is repeated as a data attribute on the section. The progress bar takes a fraction,
  // so a `progressPct` of 45 is passed on as 0.45.
  return (
    <section
      ref={frame}
      tabIndex={-1}
      className="seq66-progress"
      data-seq66-progress={status.status}
    >
      <h3>{isApplying ? t('Настраиваем «{value0}»', { value0 }) : endedTitle}</h3>
      {isApplying && (
        <p>{t('Обычно 60–90 секунд. Окно можно закрыть — настройка продолжится сама.')}</p>
      )}
      <ProgressBar label={t('Ход настройки')} value={status.progressPct / 100} />
      <ul className="rows">
        {status.layers.map((layer) => (
          <LayerRow key={layer.id} {...{ layer, status, computer }} />
        ))}
      </ul>
      <PausedRoutineNote {...{ status, onChanged }} computerId={computer.computerId} />
      <FirstSteps
        steps={status.wowChecklist}
        onOpenScreen={onOpenScreen}
        onOpenFiles={onOpenFiles}
      />
      {!isApplying && (
        <Button variant="ghost" data-seq66-change="" onClick={onChangePackage}>
          {t('Выбрать другой набор')}
        </Button>
      )}
    </section>
  );
}

/**
 * Leaves out applying, which is shown by the `Spinner` component. A new layer status would not
 * compile until it has an icon here.
 */
const statusIcons: Record<Exclude<PackageLayerStatus, 'applying'>, LucideIcon> = {
  ready: Check,
  pending: Dot,
  off: Dot,
  error: CircleAlert,
};

/**
 * Picks the two props from the parent's type, so they cannot drift apart.
 */
interface LayerRowProps extends Pick<PackageProgressProps, 'status' | 'computer'> {
  layer: PackageLayer;
}

function LayerRow({ layer, status, computer }: LayerRowProps) {
  // The row uses the status in this description, not `layer.status`, so that the mark, the class
  // and the text agree with each other.
  const description = describeLayer(layer, status, computer);
  // The comparison also narrows the type: after it, the status is known to be a key of
  // `statusIcons`.
  const Mark = description.status === 'applying' ? Spinner : statusIcons[description.status];
  return (
    <Row
      as="li"
      className={`seq66-layer is-${description.status}`}
      data-seq66-layer={layer.id}
      data-seq66-layer-status={description.status}
      mark={<Mark aria-hidden="true" />}
      title={formatLayerName(layer.id)}
      end={<small>{description.text}</small>}
    />
  );
}
