import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { CardActions } from '../CardActions';
import { SecretField } from '../fields';

interface ImageKeyFormProps {
  label: string;
  /** An attribute by which the field is found. */
  mark: `data-${string}`;
  /** How such a key begins. */
  invitation: string;
  isSaved: boolean;
  /** What the card does at this moment. */
  running: string | null;
  name: string;
  onSave: (key: string) => Promise<unknown>;
  onRemove?: () => Promise<unknown>;
}

export function ImageKeyForm({
  label,
  mark,
  invitation,
  isSaved,
  running,
  name,
  onSave,
  onRemove,
}: ImageKeyFormProps) {
  const { t } = useI18n();
  const [key, setKey] = useState('');
  const save = async (event: FormEvent) => {
    event.preventDefault();
    await onSave(key.trim());
    setKey('');
  };
  return (
    <form onSubmit={save}>
      <SecretField
        {...{ [mark]: '' }}
        label={label}
        placeholder={isSaved ? t('Ключ сохранён') : invitation}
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
