/*
 * Renders the three steps of a cutover from the state that `useCutover` holds; nothing is stored
 * here. The first step is already done on arrival, the second asks for the pause in the old app,
 * and the third turns the schedules on. Clicks go back through `check`, `confirm` and `activate`
 * of the `cutover` object, and its new values decide which controls remain.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { CopyCommandBox } from './CopyCommandBox';
import { type Detection, pauseCommandText } from './cutover';
import type { Cutover } from './useCutover';

/**
 * Partial, because a detection state without a text here shows no status line. A new state
 * compiles without an entry.
 */
const detectionNotes: Partial<Record<Detection, string>> = {
  detected: 'mig86.detected',
  not: 'mig86.not_detected',
  manual: 'mig86.manual',
};

interface StepProps {
  number: number;
  text: string;
  /**
   * Replaces the number with a check mark. Both are hidden from screen readers, so the text must
   * make sense without them.
   */
  isDone: boolean;
  children?: ReactNode;
}

const Step = ({ number, text, isDone, children }: StepProps) => (
  <li className={isDone ? 'is-done' : undefined}>
    <span className="seq84-sc__number" aria-hidden="true">
      {isDone ? <Check /> : number}
    </span>
    <div>
      <p>{text}</p>
      {children}
    </div>
  </li>
);

interface CutoverStepsProps {
  cutover: Cutover;
  sourceBotId: string;
}

/**
 * The steps that move a bot's schedules from Kova to Tolva. They make sure that no task runs in
 * both apps.
 */
export function CutoverSteps({ cutover, sourceBotId }: CutoverStepsProps) {
  const { t } = useI18n();
  // `isActive` outranks `confirmed`: once the schedules run, step 2 counts as done even if
  // `confirmed` is false, and steps 2 and 3 lose their controls. Before that, a detection of
  // "detected" removes the checkbox, as the user need not vouch for the pause. `canActivate` alone
  // enables the button of step 3, while `confirmed` only controls the hint beside it.
  const { isActive, confirmed, busy, detection, isChecking, canActivate } = cutover;
  const note = detectionNotes[detection];
  // The command takes a list of bots, and here it covers just this one. If it is empty, the copy
  // box and its hint are left out, but checking and confirming by hand still work.
  const command = pauseCommandText([sourceBotId]);
  return (
    <ol className="seq84-sc__steps">
      <Step number={1} isDone text={t('mig.kv_sc_step1')}>
        <small>{t('mig.kv_sc_paused_n', { value0: cutover.schedules })}</small>
      </Step>
      <Step number={2} isDone={confirmed || isActive} text={t('mig.kv_sc_step2')}>
        {!isActive && (
          <>
            <div className="seq84-sc__tools">
              {command && (
                <CopyCommandBox text={command} label={t('mig86.copy_cmd')} testId="one" />
              )}
              <Button size="sm" variant="ghost" disabled={isChecking} onClick={cutover.check}>
                {isChecking && <Spinner />}
                {t(isChecking ? 'mig86.checking' : 'mig86.check')}
              </Button>
            </div>
            {note && <small role="status">{t(note)}</small>}
            {detection !== 'detected' && (
              <>
                {command && <small>{t('mig86.copy_cmd_hint')}</small>}
                <label className="seq84-sc__confirm">
                  <input
                    type="checkbox"
                    checked={confirmed}
                    disabled={busy}
                    onChange={({ target }) => cutover.confirm(target.checked)}
                  />
                  {t('mig.kv_sc_confirm')}
                </label>
              </>
            )}
          </>
        )}
      </Step>
      <Step number={3} isDone={isActive} text={t('mig.kv_sc_step3')}>
        {!isActive && (
          <div className="seq84-sc__tools">
            <Button disabled={!canActivate} onClick={cutover.activate}>
              {busy && <Spinner />}
              {busy
                ? t('mig.kv_sc_activating')
                : t(detection === 'detected' ? 'mig86.turn_on' : 'mig.kv_sc_activate')}
            </Button>
            {!confirmed && <small>{t('mig.kv_sc_locked')}</small>}
          </div>
        )}
      </Step>
    </ol>
  );
}
