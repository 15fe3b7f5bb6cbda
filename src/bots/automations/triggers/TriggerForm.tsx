/*
 * Wraps the fields of a trigger form in a form element with buttons to create and cancel. The
 * parent owns the values and says through canCreate whether they are complete; this component only
 * decides whether a submit reaches onCreate.
 */
import type { FormEvent, ReactNode } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { createDataAttribute, type TriggerKind } from './TriggerSection';

interface TriggerFormProps {
  kind: TriggerKind;
  canCreate: boolean;
  isBusy: boolean;
  onCreate: () => void;
  onCancel: () => void;
  children: ReactNode;
}

/** The layout that the forms for new webhooks and app triggers share. */
export function TriggerForm({
  kind,
  canCreate,
  isBusy,
  onCreate,
  onCancel,
  children,
}: TriggerFormProps) {
  const { t } = useI18n();
  // Without preventDefault the browser would send the form itself and reload the page. The
  // condition repeats the one that disables the button, so a submit that arrives in another way
  // can't start a second request.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (canCreate && !isBusy) onCreate();
  };
  return (
    <form className="auto590-form" onSubmit={submit} {...createDataAttribute(kind, '-form')}>
      {children}
      <footer>
        <Button
          variant="primary"
          type="submit"
          disabled={!canCreate || isBusy}
          {...createDataAttribute(kind, '-save')}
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
