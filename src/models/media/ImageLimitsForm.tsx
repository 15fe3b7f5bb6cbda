/*
 * Edits the fallback model, the number of images per reply and the level of detail, and starts the
 * check of image generation. The form holds strings made by toLimitsForm, and imageLimitsPatch
 * turns them back into numbers and a model choice when they are saved. The parent card wraps both
 * actions, so this form gets its running state from there and shares it with the other forms of
 * the card.
 */
import type { FormEvent } from 'react';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SelectField } from '../../shell/kit/SelectField';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardActions } from '../CardActions';
import { NumberField } from '../formFields';
import { useConfigValues } from '../useConfigForm';
import {
  IMAGE_COMPLEXITY_LEVELS,
  imageLimitsPatch,
  mediaModelOptions,
  toLimitsForm,
} from './mediaModels';

interface ImageLimitsFormProps {
  /**
   * Supplies the starting values. Without a saved limit the number field starts at 4, and without
   * a saved level the detail starts at medium.
   */
  config: EngineConfig;
  running: string | null;
  /**
   * Receives the work as a function and not as a promise, so that the card can set its running
   * state before the request starts.
   */
  onSave: (work: () => Promise<unknown>) => Promise<boolean>;
  onTest: () => Promise<boolean>;
}

/** The fallback model and the limits for image generation. */
export function ImageLimitsForm({ config, running, onSave, onTest }: ImageLimitsFormProps) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // The list can change while the form is open, because the card reloads it after a successful
  // action. mediaModelOptions keeps the selected model as an option even if the new list lacks it.
  const models = useStore(settingsStore, (state) => state.mediaModels);
  const { form, isSaved, setSaved, change, save } = useConfigValues(config, ({ parity656 }) =>
    toLimitsForm(parity656.image),
  );
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The conversion happens here and not while typing, so the field may hold unfinished text. For
    // example, "openai::gpt-image" with "2.6" is sent as provider openai, model gpt-image and a
    // limit of 3, and an empty fallback is sent as null.
    return onSave(() => save((values) => settingsStore.saveConfig(imageLimitsPatch(values))));
  };
  const test = () => {
    // Hides the saved mark, so that it is not taken for the outcome of the check.
    setSaved(false);
    return onTest();
  };
  // The form has noValidate, so the browser does not block a number outside 1 to 10. It reaches
  // imageLimitsPatch, which brings it into the range.
  return (
    <form className="advanced-card__part" noValidate onSubmit={submit}>
      <SelectField
        label={t('Запасная модель')}
        data-r19j-image-fallback=""
        value={form.fallback}
        options={[['', t('mv4.none')], ...mediaModelOptions(models, form.fallback)]}
        onChange={(fallback) => change({ fallback })}
      />
      <div className="advanced-card__pair">
        <NumberField
          label={t('Картинок за ответ (1–10)')}
          {...{ min: 1, max: 10 }}
          dataAttribute="data-r19j-image-max"
          value={form.maxPerTurn}
          onChange={(maxPerTurn) => change({ maxPerTurn })}
        />
        <SelectField
          label={t('Детализация')}
          data-r19j-image-complexity=""
          value={form.complexity}
          options={IMAGE_COMPLEXITY_LEVELS.map(([id, label]) => [id, t(label)])}
          onChange={(complexity) => change({ complexity })}
        />
      </div>
      <CardActions isBusy={running !== null} isSaved={isSaved}>
        <Button variant="primary" type="submit" data-r19j-image-save="" disabled={running !== null}>
          {running === 'limits' && <Spinner />}
          {t('Сохранить')}
        </Button>
        <Button data-r19j-image-test="" disabled={running !== null} onClick={test}>
          {running === 'test' && <Spinner />}
          {t('mig.check')}
        </Button>
      </CardActions>
    </form>
  );
}
