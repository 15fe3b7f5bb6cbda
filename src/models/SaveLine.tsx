import type { ComponentProps } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { Button } from '../shell/kit/Button';
import { Spinner } from '../shell/kit/Spinner';
import { CardActions } from './CardActions';
import type { useConfigForm } from './useConfigForm';

type SaveLineProps = Pick<ComponentProps<typeof Button>, 'variant' | 'disabled'> &
  Pick<ReturnType<typeof useConfigForm>, 'isSaved' | 'isSaving' | 'error'> & {
    /** An attribute by which the button is found. */
    mark: `data-${string}`;
  };

/** The end of a form: what went wrong, the button that saves, and that it is done. */
export function SaveLine({ isSaved, isSaving, error, mark, disabled, variant }: SaveLineProps) {
  const { t } = useI18n();
  return (
    <>
      {error && <p role="alert">{error}</p>}
      <CardActions isBusy={isSaving} isSaved={isSaved}>
        <Button {...{ [mark]: '' }} type="submit" variant={variant} disabled={isSaving || disabled}>
          {isSaving && <Spinner />}
          {t('Сохранить')}
        </Button>
      </CardActions>
    </>
  );
}
