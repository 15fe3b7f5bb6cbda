/*
 * Lists the snapshots of a computer and restores the one the user picks. After loading, the daily
 * copies fill the radio list and a pre_rollback copy, if there is one, gets its own undo button.
 * Both ways lead through restore, which shares one running state and one error. The dialog reports
 * a success through onDone and leaves closing to its parent.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { getErrorStatus } from '../../../engine/errors';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { ModalLayer } from '../../../shell/kit/ModalLayer';
import { RadioGroup } from '../../../shell/kit/RadioGroup';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { newRequestId } from '../../shared/computersApi';
import type { PackageSnapshot } from '../packageRecords';
import { listSnapshots, restoreSnapshot } from '../packagesApi';
import { screenInUseText } from './RestartButton';
import { formatSnapshotDay, pickDefaultSnapshot, toMidSentence } from './snapshotDays';

/**
 * Applied after filtering by kind, so other copies take no places: two pre_rollback and nine daily
 * copies still give seven options.
 */
const MAX_SNAPSHOTS = 7;

function formatRestoreError(failure: unknown): string {
  const status = getErrorStatus(failure);
  // Both statuses mean to the user that this copy cannot be used, so the text asks for another
  // one.
  if (status === 403 || status === 404) return translate('Этой копии больше нет. Выбери другую.');
  if (status === 409) return screenInUseText();
  // The promise that repeating is safe depends on restore sending the same key again for the same
  // snapshot.
  return translate('Не получилось вернуть. Повторить безопасно.');
}

interface RollbackModalProps {
  computerId: string;
  onClose: () => void;
  /** Receives the day of the snapshot, formatted for the middle of a sentence. */
  onDone: (label: string) => void;
}

/** Restores a computer from one of its nightly snapshots. */
export function RollbackModal({ computerId, onClose, onDone }: RollbackModalProps) {
  const { t } = useI18n();
  const title = useId();
  // Null while loading, which shows the skeleton. An empty array means that there is nothing to
  // choose, and hasFailed then decides between the two explanations.
  const [snapshots, setSnapshots] = useState<PackageSnapshot[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  // Stays undefined if there are no daily copies, which keeps the main button disabled. Undoing
  // does not depend on it.
  const [chosen, setChosen] = useState<PackageSnapshot>();
  /** The state before the last restore, which can be undone. */
  const [undoSnapshot, setUndoSnapshot] = useState<PackageSnapshot>();
  const { running, run, error } = useAction(formatRestoreError);
  const isBusy = running !== null;
  // A retry with the same snapshot reuses the request id, so that the engine does not restore it
  // twice.
  const requestIds = useRef(new Map<string, string>());

  useEffect(() => {
    // Belongs to one run of the effect, so an answer that arrives after closing or after a change
    // of computer is ignored.
    let isCurrent = true;
    listSnapshots(computerId).then(
      (all) => {
        if (!isCurrent) return;
        const nightly = all.filter(({ kind }) => kind === 'daily').slice(0, MAX_SNAPSHOTS);
        setSnapshots(nightly);
        setChosen(pickDefaultSnapshot(nightly));
        // Searches the full list, because the filter above has removed this kind. With several
        // matches, the first in the listed order is used.
        setUndoSnapshot(all.find(({ kind }) => kind === 'pre_rollback'));
      },
      () => {
        if (!isCurrent) return;
        // Ends the loading state; with null left in place, the skeleton would stay forever.
        setSnapshots([]);
        setHasFailed(true);
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [computerId]);

  async function restore({ snapshotId, createdAt }: PackageSnapshot): Promise<void> {
    const key = requestIds.current.get(snapshotId) ?? newRequestId('rb_');
    // Stored before the request starts, so that a failed attempt leaves its key behind. If copy A
    // fails and is tried again, it sends the same rb_ key; choosing copy B creates another.
    requestIds.current.set(snapshotId, key);
    // A failed run does not reach onDone, so the dialog stays open with the error and the choice
    // intact.
    if (await run('restore', () => restoreSnapshot(computerId, snapshotId, key))) {
      onDone(toMidSentence(formatSnapshotDay(createdAt)));
    }
  }

  const footer = (
    <>
      <Button variant="ghost" disabled={isBusy} onClick={onClose}>
        {t('Отмена')}
      </Button>
      <Button
        variant="primary"
        data-seq66-rollback-go=""
        disabled={!chosen || isBusy}
        onClick={() => chosen && restore(chosen)}
      >
        {isBusy && <Spinner />}
        {chosen
          ? t('Вернуть: {value0}', { value0: formatSnapshotDay(chosen.createdAt) })
          : t('Вернуть')}
      </Button>
    </>
  );
  return (
    <ModalLayer
      title={t('Вернуть как вчера')}
      dataAttributes={{ 'data-seq66-rollback': '' }}
      isBusy={isBusy}
      onClose={onClose}
      footer={footer}
    >
      <div className="manage-copies">
        <p className="t21-hint">
          {t(
            'Выбери день — компьютер вернётся к копии того времени. Бот, браузер и входы на сайты будут как тогда.',
          )}
        </p>
        {snapshots === null && <Skeleton label={t('Загружаем…')} />}
        {snapshots?.length === 0 && (
          <p>
            {hasFailed
              ? t('Список копий сейчас недоступен. Попробуй позже.')
              : t('Копий пока нет — первая появится этой ночью.')}
          </p>
        )}
        {snapshots && snapshots.length > 0 && (
          <section>
            <h3 id={title}>{t('Копии за последние 7 дней')}</h3>
            <RadioGroup
              isList
              name="seq66-snapshot"
              labelledBy={title}
              options={snapshots.map(({ snapshotId, createdAt }) => ({
                id: snapshotId,
                label: formatSnapshotDay(createdAt),
              }))}
              value={chosen?.snapshotId}
              disabled={isBusy}
              onChoose={(id) => setChosen(snapshots.find(({ snapshotId }) => snapshotId === id))}
            />
          </section>
        )}
        <p className="t21-hint">
          {t(
            'Текущее состояние сначала сохранится в архив — ничего не потеряется, к нему можно вернуться в любой момент.',
          )}
        </p>
        {undoSnapshot && (
          <Button size="sm" disabled={isBusy} onClick={() => restore(undoSnapshot)}>
            {t('Отменить последний возврат ({value0})', {
              value0: toMidSentence(formatSnapshotDay(undoSnapshot.createdAt)),
            })}
          </Button>
        )}
        {error && <FormError>{error}</FormError>}
      </div>
    </ModalLayer>
  );
}
