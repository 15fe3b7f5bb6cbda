import { type FormEvent, useEffect, useRef, useState } from 'react';
import { asSentText } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { Field } from '../../shell/kit/Field';
import { CardButton } from './CardFrame';
import type { ControlsProps } from './PermissionControls';
import { useCardDraft } from './useCardDraft';

export function DenyForm({ messageId, pressed, onChoose }: Omit<ControlsProps, 'card'>) {
  const { t } = useI18n();
  const { fields, change } = useCardDraft(messageId);
  const reason = asSentText(fields.reason);
  /** False if the form appears with its chat, because a reason was typed there earlier. */
  const [isWanted] = useState(reason === '');
  // The reason is optional. On phones, focusing the field would open the keyboard and cover the
  // card.
  const [hasAutoFocus] = useState(() => isWanted && !mediaMatches('(pointer: coarse)'));
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    if (isWanted) form.current?.scrollIntoView?.({ block: 'nearest' });
  }, [isWanted]);
  const isBusy = pressed !== null;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onChoose({ control: 'deny', reason });
  };
  return (
    <form ref={form} className="server-card__form server-card__deny" onSubmit={submit}>
      <Field label={t('Причина (необязательно) — бот её увидит')}>
        {(control) => (
          <input
            {...control}
            // biome-ignore lint/a11y/noAutofocus: the field appears because the user has pressed the button for it
            autoFocus={hasAutoFocus}
            className="text-input"
            autoComplete="off"
            maxLength={500}
            value={reason}
            disabled={isBusy}
            data-approval-r12-reason=""
            onChange={(event) => change({ reason: event.target.value })}
          />
        )}
      </Field>
      <CardButton
        type="submit"
        disabled={isBusy}
        isPressed={pressed === 'deny'}
        data-approval-r12-deny=""
      >
        {t('Отклонить')}
      </CardButton>
    </form>
  );
}
