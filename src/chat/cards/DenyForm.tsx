import { type FormEvent, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { Field } from '../../shell/kit/Field';
import { findScroller } from '../../shell/kit/findScroller';
import { CardButton } from './CardFrame';
import type { ControlsProps } from './PermissionControls';

interface DenyFormProps extends Omit<ControlsProps, 'card'> {
  /** The height of what stood here before. */
  room: number;
  onCancel: () => void;
}

/** The second half of a no: whoever presses "Deny" once more, in the same place, has said it. */
export function DenyForm({ pressed, room, onChoose, onCancel }: DenyFormProps) {
  const { t } = useI18n();
  const [reason, setReason] = useState('');
  // On a phone the keyboard would move the button away from under the finger.
  const [isTyped] = useState(() => !mediaMatches('(pointer: coarse)'));
  const form = useRef<HTMLFormElement>(null);
  useLayoutEffect(() => {
    // What it needs beyond that room moves up the lines above, not the button under the finger.
    const grown = (form.current?.offsetHeight ?? 0) - room;
    if (form.current && grown > 0) findScroller(form.current)?.scrollBy(0, grown);
  }, [room]);
  const isBusy = pressed !== null;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onChoose({ control: 'deny', reason });
  };
  return (
    <form
      ref={form}
      className="server-card__form server-card__deny"
      style={{ minHeight: room }}
      onSubmit={submit}
    >
      <Field label={t('Причина (необязательно) — бот её увидит')}>
        {(control) => (
          <input
            {...control}
            // biome-ignore lint/a11y/noAutofocus: it takes the place of the button just pressed
            autoFocus={isTyped}
            className="text-input"
            autoComplete="off"
            maxLength={500}
            value={reason}
            disabled={isBusy}
            data-approval-r12-reason=""
            onChange={(event) => setReason(event.target.value)}
          />
        )}
      </Field>
      <CardButton
        variant="ghost"
        className="server-card__last"
        disabled={isBusy}
        isPressed={false}
        data-approval-r12-deny-open=""
        onClick={onCancel}
      >
        {t('Отмена')}
      </CardButton>
      <CardButton
        type="submit"
        autoFocus={!isTyped}
        disabled={isBusy}
        isPressed={pressed === 'deny'}
        data-approval-r12-deny=""
      >
        {t('Отклонить')}
      </CardButton>
    </form>
  );
}
