import { useEffect } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import type { TurnsCall, TurnsPhase } from './createTurnsCall';

const sendNow = { label: 'Отправить · r19k', mark: 'data-r19k-send-now', act: 'sendNow' } as const;
const actions = {
  listening: sendNow,
  speaking: { label: 'Прервать', mark: 'data-r19k-interrupt', act: 'interrupt' },
  error: { label: 'Повторить', mark: 'data-r19k-turns-retry', act: 'retry' },
} as const;

const hasAction = (phase: TurnsPhase): phase is keyof typeof actions => phase in actions;

/** What can be done in a phase, always with the same button, which keeps the focus. */
export function TurnActions({ call, phase }: { call: TurnsCall; phase: TurnsPhase }) {
  const { t } = useI18n();
  const isIdle = !hasAction(phase);
  const part = useFocusAfterBusy(isIdle);
  const { label, mark, act } = isIdle ? sendNow : actions[phase];
  // The button that was pressed for the call has made room for it.
  useEffect(() => {
    if (document.activeElement === document.body) part.current?.focus({ preventScroll: true });
  }, [part]);
  return (
    <div ref={part} tabIndex={-1} className="r19k-turns-bar__action">
      <Button
        size="sm"
        className="r19k-send-chat"
        disabled={isIdle}
        // It stays in the page, so that the focus finds back to it.
        style={isIdle ? { display: 'none' } : undefined}
        onClick={call[act]}
        {...(!isIdle && { [mark]: '' })}
      >
        {t(label)}
      </Button>
    </div>
  );
}
