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

/**
 * The button for the current phase of a turns call, such as "Send" or "Interrupt". All phases
 * share one button, so that it keeps the focus.
 */
export function TurnActions({ call, phase }: { call: TurnsCall; phase: TurnsPhase }) {
  const { t } = useI18n();
  const isIdle = !hasAction(phase);
  const container = useFocusAfterBusy(isIdle);
  const { label, mark, act } = isIdle ? sendNow : actions[phase];
  // Moves the focus to this bar if nothing has it. The bar has replaced the call button, which
  // had the focus.
  useEffect(() => {
    if (document.activeElement === document.body) container.current?.focus({ preventScroll: true });
  }, [container]);
  return (
    <div ref={container} tabIndex={-1} className="r19k-turns-bar__action">
      <Button
        size="sm"
        className="r19k-send-chat"
        disabled={isIdle}
        // The button stays in the document while it is hidden, so that it can get the focus back.
        style={isIdle ? { display: 'none' } : undefined}
        onClick={call[act]}
        {...(!isIdle && { [mark]: '' })}
      >
        {t(label)}
      </Button>
    </div>
  );
}
