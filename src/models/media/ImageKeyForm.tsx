/*
 * Takes a secret key in a local draft and passes the trimmed text to the parent, which does the
 * saving. The saved key is never shown: isSaved only changes the placeholder and makes removal
 * possible. The parent also owns the running state, which the form compares with its own name to
 * place the spinner.
 */
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { CardActions } from '../CardActions';
import { SecretField } from '../formFields';

interface ImageKeyFormProps {
  label: string;
  /** A data attribute that identifies the field. */
  dataAttribute: `data-${string}`;
  /** Shows how a valid key begins. */
  placeholder: string;
  /**
   * Removal is offered only if this is true and onRemove is given.
   */
  isSaved: boolean;
  /**
   * The name of the action that is running in this card, or null. All its forms are disabled
   * meanwhile.
   */
  running: string | null;
  /**
   * With the name "imageKey", the save spinner turns while running is "imageKey" and the removal
   * spinner while it is "imageKeyRemove".
   */
  name: string;
  onSave: (key: string) => Promise<unknown>;
  onRemove?: () => Promise<unknown>;
}

export function ImageKeyForm({
  label,
  dataAttribute,
  placeholder,
  isSaved,
  running,
  name,
  onSave,
  onRemove,
}: ImageKeyFormProps) {
  const { t } = useI18n();
  const [key, setKey] = useState('');
  const save = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    await onSave(key.trim());
    // Empties the draft once onSave has settled, whatever value it resolves to. Only a rejected
    // promise would leave the text in the field.
    setKey('');
  };
  return (
    <form onSubmit={save}>
      <SecretField
        {...{ [dataAttribute]: '' }}
        label={label}
        placeholder={isSaved ? t('Ключ сохранён') : placeholder}
        value={key}
        onChange={setKey}
      />
      <CardActions isBusy={running !== null}>
        <Button
          variant="primary"
          type="submit"
          size="sm"
          disabled={running !== null || !key.trim()}
        >
          {running === name && <Spinner />}
          {t('Сохранить ключ')}
        </Button>
        {onRemove && isSaved && (
          <Button variant="ghost" size="sm" disabled={running !== null} onClick={onRemove}>
            {running === `${name}Remove` && <Spinner />}
            {t('Удалить')}
          </Button>
        )}
      </CardActions>
    </form>
  );
}
