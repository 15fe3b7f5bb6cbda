/*
 * Wraps the field from `useNameField` in a form: the hook supplies the input, the changed flag and
 * the save function, and `useAction` runs that save and exposes its error.
 */
import type { FormEvent } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useNameField } from '../../sharing/useNameField';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';

/** Edits the name that other people see. */
export function DisplayNameForm() {
  const { t } = useI18n();
  const { running, run, error } = useAction();
  const { field, isChanged, save } = useNameField(
    t('Так вас видят в общих комнатах и те, с кем вы делитесь ботами.'),
  );
  const submit = (event: FormEvent) => {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    void run('name', save);
  };
  return (
    <form className="settings-card own-name" onSubmit={submit}>
      {field}
      <Button type="submit" disabled={running !== null || !isChanged}>
        {t('Сохранить')}
      </Button>
      {error && <FormError>{error}</FormError>}
    </form>
  );
}
