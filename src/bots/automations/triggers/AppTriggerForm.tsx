/*
 * Shows the form for a new app trigger: an event from the catalogue, an optional name and a
 * prompt. The typed values live in a synced form, which stores the event as a string key. The key
 * is matched with the catalogue on each render, and the event found there is what onCreate
 * receives. TriggerForm supplies the buttons and decides whether a submit gets through.
 */
import type { AppEvent, AppEventCatalogue } from '../../../engine/endpoints/appTriggerEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Field } from '../../../shell/kit/Field';
import { SelectBox } from '../../../shell/kit/SelectBox';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { RestoredInput } from '../../../shell/kit/SyncedFormParts';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { TriggerForm } from './TriggerForm';
import { createDataAttribute } from './TriggerSection';

/**
 * The name is passed on as typed and may be empty; the caller then falls back to the label of the
 * event.
 */
export interface NewAppTrigger {
  chosen: AppEvent;
  name: string;
  prompt: string;
}

interface AppTriggerFormProps {
  botId: string;
  /** Null while it loads. */
  catalogue: AppEventCatalogue | null;
  isBusy: boolean;
  /** Resolves to whether the trigger was created. */
  onCreate: (trigger: NewAppTrigger) => Promise<boolean>;
  onCancel: () => void;
}

/**
 * Serves both as the starting values and as the values that the save below yields, so a new field
 * has to be added here.
 */
const emptyFields = { key: '', name: '', prompt: '' };

/**
 * Combines both parts, as two apps may use the same event name. Event "issue" of app "github"
 * gives "github::issue". The select box and the lookup of the chosen event must build the key in
 * the same way.
 */
const getEventKey = ({ app, event }: AppEvent): string => `${app}::${event}`;

/**
 * Creating needs an event and a prompt that isn't only whitespace. The save hands the typed values
 * to onCreate, whose boolean tells the synced form whether they were accepted. After a refusal the
 * typed text stays in the fields, so the user can try again.
 */
export function AppTriggerForm({
  botId,
  catalogue,
  isBusy,
  onCreate,
  onCancel,
}: AppTriggerFormProps) {
  const { t } = useI18n();
  // The bot id is part of the key, which keeps the drafts for different bots apart.
  const form = useSyncedForm(emptyFields, { draftKey: `app trigger for ${botId}` });
  const { key, prompt, name } = form.form;
  // Undefined while the catalogue loads, and also when a stored key is no longer in it. The form
  // then can't be submitted, whatever the key says.
  const chosen = catalogue?.events.find((event) => getEventKey(event) === key);
  return (
    <TriggerForm
      kind="app"
      canCreate={chosen !== undefined && prompt.trim() !== ''}
      isBusy={isBusy}
      onCreate={() =>
        chosen &&
        form.save(
          async () => emptyFields,
          (typed) => onCreate({ chosen, name: typed.name, prompt: typed.prompt }),
        )
      }
      onCancel={() => {
        // The draft is dropped before the parent is told, since the parent removes this form in
        // response.
        form.discard();
        onCancel();
      }}
    >
      <RestoredInput form={form} />
      {catalogue ? (
        <EventField
          catalogue={catalogue}
          value={key}
          onChange={(chosenKey) => form.change({ key: chosenKey })}
        />
      ) : (
        <Skeleton label={t('Загружаем события')} lines={2} />
      )}
      <TextField
        label={t('Название')}
        maxLength={120}
        value={name}
        onChange={({ target }) => form.change({ name: target.value })}
      />
      <TextArea
        label={t('Что делать, когда событие произойдёт')}
        maxLength={8000}
        value={prompt}
        onChange={({ target }) => form.change({ prompt: target.value })}
        {...createDataAttribute('app', '-prompt')}
      />
    </TriggerForm>
  );
}

interface EventFieldProps {
  catalogue: AppEventCatalogue;
  value: string;
  onChange: (key: string) => void;
}

/**
 * Shows the reason in unavailable above the select box, which is rendered even when there are no
 * events. The empty value belongs to the first option, so a form without a choice shows that
 * option.
 */
function EventField({ catalogue, value, onChange }: EventFieldProps) {
  const { t } = useI18n();
  // notConnected lists app names for the hint; when it is empty, the hint is false and no text is
  // given.
  const { events, unavailable, notConnected } = catalogue;
  return (
    <>
      {unavailable && <p className="auto590-empty">{unavailable}</p>}
      <Field
        label={t('Событие')}
        hint={
          notConnected.length > 0 &&
          t('Не подключены: {value0}', { value0: notConnected.join(', ') })
        }
      >
        {(control) => (
          <SelectBox
            {...control}
            autoFocus
            value={value}
            onChange={({ target }) => onChange(target.value)}
            {...createDataAttribute('app', '-event')}
          >
            <option value="">{t('Выберите событие')}</option>
            {events.map((event) => (
              <option key={getEventKey(event)} value={getEventKey(event)}>
                {event.label}
              </option>
            ))}
          </SelectBox>
        )}
      </Field>
    </>
  );
}
