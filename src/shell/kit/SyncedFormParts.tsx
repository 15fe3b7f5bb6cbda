import { useI18n } from '../../i18n/I18nProvider';
import { Button } from './Button';
import { ServerVersion } from './ServerVersion';
import type { SyncedForm } from './useSyncedForm';

interface OtherVersionProps<Form extends object> {
  form: SyncedForm<Form>;
  field: keyof Form;
  isBusy: boolean;
}

/** Lets the user choose between two versions of a text. Stands below its field. */
export function OtherVersion<Form extends object>({
  form,
  field,
  isBusy,
}: OtherVersionProps<Form>) {
  const { t } = useI18n();
  const text = form.getOtherVersion(field);
  if (text === null) return null;
  return (
    <ServerVersion
      text={text}
      isBusy={isBusy}
      onTake={() => form.takeOtherVersion(field)}
      onOverwrite={({ currentTarget }) => {
        form.keepOwnVersion(field);
        currentTarget.form?.requestSubmit();
      }}
    >
      <p role="alert">
        {t('Этот текст изменили, пока вы его правили. Ваша правка ещё не сохранена.')}
      </p>
    </ServerVersion>
  );
}

interface RestoredInputProps {
  form: Pick<SyncedForm<object>, 'isRestored' | 'isEdited' | 'discard'>;
}

/** Says that the form contains unsaved input from an earlier time, and can remove it. */
export function RestoredInput({ form }: RestoredInputProps) {
  const { t } = useI18n();
  if (!form.isRestored || !form.isEdited) return null;
  return (
    <div className="restored-input">
      <p>{t('Вы ввели это раньше и ещё не сохранили.')}</p>
      <Button size="sm" onClick={form.discard}>
        {t('Убрать введённое')}
      </Button>
    </div>
  );
}
