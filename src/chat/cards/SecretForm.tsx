/*
 * Takes a new secret value from the user and hands it to onSave once. The input is uncontrolled:
 * the form reads its value through a ref at submit time and tracks only whether it is empty.
 * Submitting copies the value, clears the field and then calls onSave, in that order. The parent's
 * running action disables the form, and its children appear next to the save button.
 */
import { type FormEvent, type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import type { SecretRequest } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Field } from '../../shell/kit/Field';
import { CardButton } from './CardFrame';
import { isCustomSecret, isMailboxPassword } from './secretRules';

interface SecretFormProps {
  secret: SecretRequest;
  running: string | null;
  onSave: (action: 'save', given: { value: string }) => void;
  children: ReactNode;
}

/** The secret is only in the input element, never in React state or in an attribute of the page. */
export function SecretForm({ secret, running, onSave, children }: SecretFormProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  // Starts true because the input mounts without a value. After that, onChange and clearField keep
  // it in step with the input.
  const [isEmpty, setIsEmpty] = useState(true);
  const isMailbox = isMailboxPassword(secret);
  // A mailbox password also needs the address from the request. Without it the form stays blocked,
  // whatever is typed.
  const isBlocked = running !== null || isEmpty || (isMailbox && !secret.address);

  // Sets the state by hand, because assigning to value in code does not trigger onChange. Without
  // that, the save button would stay enabled over an empty field.
  const clearField = useCallback(() => {
    if (field.current) field.current.value = '';
    setIsEmpty(true);
  }, []);
  // Covers actions that start outside this form too. If the user types a value and then picks a
  // saved secret, the typed text is removed as well.
  useEffect(() => {
    if (running) clearField();
  }, [running, clearField]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Repeats the button's check, since a submit event can also be dispatched on the form without
    // pressing the button.
    if (isBlocked || !field.current) return;
    // Must be read before clearField, which empties the same element.
    const { value } = field.current;
    // Clears the field before the request starts, so that a failed request cannot show the secret
    // again.
    clearField();
    onSave('save', { value });
  };

  return (
    <form className="vault-r12__form" autoComplete="off" onSubmit={submit}>
      <Field
        label={t(isMailbox ? 'Пароль почтового ящика' : 'Новое значение')}
        hint={isMailbox && secret.address}
      >
        {(control) => (
          <input
            {...control}
            ref={field}
            type="password"
            className="text-input"
            placeholder={secret.placeholder || t('Не вставляйте значение в текст чата')}
            autoComplete="off"
            autoCorrect="off"
            autoCapitalize="none"
            spellCheck={false}
            disabled={running !== null}
            data-vault-r12-input=""
            onChange={(event) => setIsEmpty(event.target.value === '')}
          />
        )}
      </Field>
      <div className="server-card__actions">
        <CardButton
          type="submit"
          variant="primary"
          disabled={isBlocked}
          isPressed={running === 'save'}
          data-vault-r12-save=""
        >
          {t(isCustomSecret(secret) ? 'Сохранить в сейф' : 'Сохранить и продолжить')}
        </CardButton>
        {children}
      </div>
    </form>
  );
}
