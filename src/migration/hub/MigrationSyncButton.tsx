/*
 * Runs the sync that the caller passes in and shows one of three texts below the button: nothing
 * while it runs, the counts once there are some, or else the hint. A failed sync adds an error and
 * leaves the earlier counts in place.
 */
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { ArchiveCounts } from '../../engine/migration/ledger';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import { importErrorText } from './importErrorText';
import './marks.css';
import './MigrationSyncButton.css';

type SyncCounts = Pick<ArchiveCounts, 'added' | 'updated'>;

interface MigrationSyncButtonProps {
  onSync: () => Promise<SyncCounts>;
  /** The result of the previous sync. */
  initial?: SyncCounts;
  /**
   * Replaces the text of the idle button. During a sync the button shows its own progress text.
   */
  label?: string;
  /** Shown below the button until there is a result. An empty text hides the default hint. */
  hint?: string;
}

/** Adds new messages to an earlier import. */
export function MigrationSyncButton({ onSync, initial, label, hint }: MigrationSyncButtonProps) {
  const { t } = useI18n();
  const { running, run, error } = useAction(importErrorText);
  // The initial value is read on the first render only, so a later change of that prop does not
  // replace the counts.
  const [counts, setCounts] = useState(initial);
  const isBusy = running !== null;
  // Uses ?? so that an empty text is kept and hides the hint.
  const hintText = hint ?? t('mig.sync_hint');
  return (
    <div className="seq82-sync">
      <Button
        disabled={isBusy}
        aria-busy={isBusy}
        onClick={() => run('sync', async () => setCounts(await onSync()))}
      >
        <RefreshCw aria-hidden="true" className={isBusy ? 'seq82-spin' : undefined} />
        {isBusy ? t('mig.syncing') : (label ?? t('mig.sync'))}
      </Button>
      {!isBusy && counts && (
        <span role="status" data-seq82-sync-result={`${counts.added}/${counts.updated}`}>
          {t('mig.sync_result', { value0: counts.added, value1: counts.updated })}
        </span>
      )}
      {!isBusy && !counts && hintText && <small>{hintText}</small>}
      {error && <span role="alert">{error}</span>}
    </div>
  );
}
