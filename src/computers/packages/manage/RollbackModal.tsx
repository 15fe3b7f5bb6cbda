import { useEffect, useId, useRef, useState } from 'react';
import { EngineError } from '../../../engine/errors';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { ModalLayer } from '../../../shell/kit/ModalLayer';
import { RadioGroup } from '../../../shell/kit/RadioGroup';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { listSnapshots, newRequestKey, restoreSnapshot } from '../packagesApi';
import type { PackageSnapshot } from '../records';
import { formatCopyDay, pickCopy, withinSentence } from './copies';
import { screenIsHeld } from './RestartButton';

const SHOWN_DAYS = 7;

function explain(failure: unknown): string {
  const status = failure instanceof EngineError ? failure.status : 0;
  if (status === 403 || status === 404) return translate('Этой копии больше нет. Выбери другую.');
  if (status === 409) return screenIsHeld();
  return translate('Не получилось вернуть. Повторить безопасно.');
}

interface RollbackModalProps {
  computerId: string;
  onClose: () => void;
  /** Gets the day of the copy, in words for the middle of a sentence. */
  onDone: (label: string) => void;
}

/** Takes a computer back to the copy of one of the last nights. */
export function RollbackModal({ computerId, onClose, onDone }: RollbackModalProps) {
  const { t } = useI18n();
  const title = useId();
  const [copies, setCopies] = useState<PackageSnapshot[] | null>(null);
  const [hasNoList, setHasNoList] = useState(false);
  const [chosen, setChosen] = useState<PackageSnapshot>();
  /** The state that the last restore has replaced. */
  const [replaced, setReplaced] = useState<PackageSnapshot>();
  const { running, run, error } = useAction(explain);
  const isBusy = running !== null;
  // Pressing again repeats the same request; another copy is another one.
  const keys = useRef(new Map<string, string>());

  useEffect(() => {
    let isCurrent = true;
    listSnapshots(computerId).then(
      (all) => {
        if (!isCurrent) return;
        const nightly = all.filter(({ kind }) => kind === 'daily').slice(0, SHOWN_DAYS);
        setCopies(nightly);
        setChosen(pickCopy(nightly));
        setReplaced(all.find(({ kind }) => kind === 'pre_rollback'));
      },
      () => {
        if (!isCurrent) return;
        setCopies([]);
        setHasNoList(true);
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [computerId]);

  async function restore({ snapshotId, createdAt }: PackageSnapshot): Promise<void> {
    const key = keys.current.get(snapshotId) ?? newRequestKey('rb_');
    keys.current.set(snapshotId, key);
    if (await run('restore', () => restoreSnapshot(computerId, snapshotId, key))) {
      onDone(withinSentence(formatCopyDay(createdAt)));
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
          ? t('Вернуть: {value0}', { value0: formatCopyDay(chosen.createdAt) })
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
        {copies === null && <Skeleton label={t('Загружаем…')} />}
        {copies?.length === 0 && (
          <p>
            {hasNoList
              ? t('Список копий сейчас недоступен. Попробуй позже.')
              : t('Копий пока нет — первая появится этой ночью.')}
          </p>
        )}
        {copies && copies.length > 0 && (
          <section>
            <h3 id={title}>{t('Копии за последние 7 дней')}</h3>
            <RadioGroup
              isList
              name="seq66-snapshot"
              labelledBy={title}
              options={copies.map(({ snapshotId, createdAt }) => ({
                id: snapshotId,
                label: formatCopyDay(createdAt),
              }))}
              value={chosen?.snapshotId}
              disabled={isBusy}
              onChoose={(id) => setChosen(copies.find(({ snapshotId }) => snapshotId === id))}
            />
          </section>
        )}
        <p className="t21-hint">
          {t(
            'Текущее состояние сначала сохранится в архив — ничего не потеряется, к нему можно вернуться в любой момент.',
          )}
        </p>
        {replaced && (
          <Button size="sm" disabled={isBusy} onClick={() => restore(replaced)}>
            {t('Отменить последний возврат ({value0})', {
              value0: withinSentence(formatCopyDay(replaced.createdAt)),
            })}
          </Button>
        )}
        {error && <FormError>{error}</FormError>}
      </div>
    </ModalLayer>
  );
}
