/*
 * Renders the end of a form from the state that `useConfigForm` returns. The button has no click
 * handler and only submits, so it must stand inside the form it saves. During a save it is
 * disabled, and `CardActions` holds back the confirmation.
 */
import type { ComponentProps } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { Button } from '../shell/kit/Button';
import { Spinner } from '../shell/kit/Spinner';
import { CardActions } from './CardActions';
import type { useConfigForm } from './useConfigForm';

type SaveButtonRowProps = Pick<ComponentProps<typeof Button>, 'variant' | 'disabled'> &
  Pick<ReturnType<typeof useConfigForm>, 'isSaved' | 'isSaving' | 'error'> & {
    /** A data attribute that identifies the button. */
    dataAttribute: `data-${string}`;
  };

/** The end of a form: its error, the save button and the confirmation. */
export function SaveButtonRow({
  isSaved,
  isSaving,
  error,
  dataAttribute,
  disabled,
  variant,
}: SaveButtonRowProps) {
  const { t } = useI18n();
  // The computed key makes `dataAttribute` an attribute with an empty value: `data-x` becomes
  // `data-x=""`.
  return (
    <>
      {error && <p role="alert">{error}</p>}
      <CardActions isBusy={isSaving} isSaved={isSaved}>
        <Button
          {...{ [dataAttribute]: '' }}
          type="submit"
          variant={variant}
          disabled={isSaving || disabled}
        >
          {isSaving && <Spinner />}
          {t('Сохранить')}
        </Button>
      </CardActions>
    </>
  );
}
