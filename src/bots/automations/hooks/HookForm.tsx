/*
 * Frames the fields passed as children with a create and a cancel button. The caller owns the
 * values and says through canCreate whether they are sufficient.
 */
import type { FormEvent, ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { type HookKind, markOf } from './HookSection';

interface HookFormProps {
  kind: HookKind;
  canCreate: boolean;
  isBusy: boolean;
  onCreate: () => void;
  onCancel: () => void;
  children: ReactNode;
}

/** The frame of a form that adds one more to its section. */
export function HookForm({ kind, canCreate, isBusy, onCreate, onCancel, children }: HookFormProps) {
  const { t } = useI18n();
  const submit = (event: FormEvent) => {
    // Without this the browser would send the form itself and load a page.
    event.preventDefault();
    // Repeats the condition of the disabled button, so that a submit event from elsewhere cannot
    // create a second entry while isBusy is true.
    if (canCreate && !isBusy) onCreate();
  };
  return (
    <form className="auto590-form" onSubmit={submit} {...markOf(kind, '-form')}>
      {children}
      <footer>
        <Button
          variant="primary"
          type="submit"
          disabled={!canCreate || isBusy}
          {...markOf(kind, '-save')}
        >
          {isBusy && <Spinner />}
          {t('Создать')}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('Отмена')}
        </Button>
      </footer>
    </form>
  );
}
