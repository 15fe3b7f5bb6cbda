import { Check } from 'lucide-react';
import { useI18n } from '../i18n/I18nProvider';
import type { PendingInvite } from '../shell/device/pendingInvites';
import './InviteSignInSteps.css';

interface InviteSignInStepsProps {
  current: 1 | 2 | 3;
  kind: PendingInvite['kind'];
}

/** How far somebody is on the way from an invite to what it invites to. */
export function InviteSignInSteps({ current, kind }: InviteSignInStepsProps) {
  const { t } = useI18n();
  const steps = [
    'r20e.step_email',
    'r20e.step_code',
    kind === 'room' ? 'r20e.step_room' : 'r20e.step_bot',
  ];
  return (
    <>
      <ol className="invite-steps" aria-label={t('r20e.steps_aria')}>
        {steps.map((name, index) => {
          const number = index + 1;
          return (
            <li
              key={name}
              data-done={number < current || undefined}
              aria-current={number === current ? 'step' : undefined}
            >
              <span aria-hidden="true">{number < current ? <Check size={13} /> : number}</span>
              {t(name)}
            </li>
          );
        })}
      </ol>
      <p className="visually-hidden" aria-live="polite">
        {t('r20e.step_n', { value0: current })}
      </p>
    </>
  );
}
