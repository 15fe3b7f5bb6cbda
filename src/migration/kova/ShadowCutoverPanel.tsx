import { CircleCheck } from 'lucide-react';
import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { Spinner } from '../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { MigrationSyncButton } from '../hub/MigrationSyncButton';
import { CutoverSteps } from './CutoverSteps';
import type { ShadowMode } from './kovaRecords';
import { type CutoverBot, useCutover } from './useCutover';
import './ShadowCutoverPanel.css';

/** Moves the schedules of an imported bot from Kova to Tolva. */
export function ShadowCutoverPanel({ botName, ...bot }: CutoverBot & { botName: string }) {
  const { t } = useI18n();
  const modes = useId();
  const cutover = useCutover(bot);
  const { stage, mode, isActive, isReady, busy, isActivatingParallel, warnings, error } = cutover;
  const part = useFocusAfterBusy<HTMLElement>(busy || isActivatingParallel || cutover.isChecking);
  const title = t('mig.kv_sc_title', { value0: botName });
  const isParallel = mode === 'parallel_both';
  return (
    <section
      ref={part}
      tabIndex={-1}
      className="seq84-sc"
      aria-label={title}
      data-seq84-stage={stage}
      data-seq86-mode={isActive || !isParallel ? mode : 'parallel'}
      data-seq86-ready-zero={isReady ? '' : undefined}
    >
      <header>
        <h3>{title}</h3>
        {isActive && !isReady && (
          <Pill tone="success">
            {isParallel ? t('mig86.parallel_on') : t('mig.kv_sc_on', { value0: cutover.activated })}
          </Pill>
        )}
      </header>
      {isReady && (
        <div className="seq84-sc__ready">
          <CircleCheck aria-hidden="true" />
          <div>
            <strong>{t('mig86.ready_zero')}</strong>
            <small>{t('mig86.ready_zero_hint')}</small>
          </div>
        </div>
      )}
      {!isReady && !isActive && (
        <>
          <h4 id={modes}>{t('mig86.mode_title')}</h4>
          <RadioGroup
            name="seq86-choice"
            labelledBy={modes}
            options={[
              {
                id: 'exclusive',
                label: t('mig86.mode_exclusive'),
                note: t('mig86.mode_exclusive_hint'),
              },
              {
                id: 'parallel_both',
                label: t('mig86.mode_parallel'),
                note: t('mig86.mode_parallel_hint'),
              },
            ]}
            value={mode}
            disabled={busy || isActivatingParallel}
            onChoose={(id) => cutover.setMode(id as ShadowMode)}
          />
        </>
      )}
      {!isReady && !isParallel && <CutoverSteps cutover={cutover} sourceBotId={bot.sourceBotId} />}
      {!isReady && !isActive && isParallel && (
        <div className="seq84-sc__go">
          <p>{t('mig86.parallel_note')}</p>
          <Button disabled={isActivatingParallel} onClick={cutover.activateParallel}>
            {isActivatingParallel && <Spinner />}
            {t(isActivatingParallel ? 'mig.kv_sc_activating' : 'mig86.parallel_go')}
          </Button>
        </div>
      )}
      {isActive && warnings > 0 && <p>{t('mig.kv_sc_warn', { value0: warnings })}</p>}
      {error && <FormError key={error}>{error}</FormError>}
      <MigrationSyncButton
        onSync={cutover.sync}
        label={t('mig.kv_sc_sync')}
        hint={t('mig.kv_sc_sync_hint')}
      />
    </section>
  );
}
