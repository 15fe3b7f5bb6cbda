/*
 * Edits the video model, the clips per reply and the daily cost limit, and can check video
 * generation. toVideoForm turns the configuration into strings for the fields, and videoGenPayload
 * turns them back into limited numbers on saving. Saving and checking both go through act, whose
 * work returns the text to show as a notice, while errors come from useAction. If the model list
 * cannot be loaded, a retry view replaces the whole form.
 */
import { Clapperboard } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { testMedia656 } from '../../engine/endpoints/media';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SelectField } from '../../shell/kit/SelectField';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { CardActions } from '../CardActions';
import { NumberField } from '../formFields';
import { useConfigValues } from '../useConfigForm';
import {
  describeClip,
  mediaModelKey,
  mediaModelOptions,
  parseMediaModelKey,
  toVideoForm,
  videoGenPayload,
} from './mediaModels';

/** Selects the model for video generation and its daily cost limit. */
export function VideoGenerationCard() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const models = useStore(settingsStore, (state) => state.videoModels656);
  const mediaError = useStore(settingsStore, (state) => state.mediaError);
  // The configuration may still be missing here, and then the fields start with the automatic
  // model, 12 clips and a limit of 20.
  const { form, change, save } = useConfigValues(config, (latest) =>
    toVideoForm(latest?.parity656.video),
  );
  const [notice, setNotice] = useState<string | null>(null);
  const { running, run, error } = useAction();
  // Needed only for the hint with length and price. It is undefined for the automatic choice and
  // for a saved model that is no longer listed, and then there is no hint.
  const listed = models.find((one) => mediaModelKey(one) === form.selected);
  // The check uses this value from the current render, while saving parses the value that save
  // passes in.
  const choice = parseMediaModelKey(form.selected);

  const act = (name: string, work: () => Promise<string>) => {
    // Removes the old notice at the start, so a failed action does not show its error next to an
    // earlier success.
    setNotice(null);
    // The notice is set only after the work has resolved. If it throws, setNotice is not reached.
    return run(name, async () => setNotice(await work()));
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    return act('save', async () => {
      // Waiting for the save keeps the "saved" text from appearing before the request has
      // finished. An automatic choice is sent as null for both provider and model. Typed limits
      // are brought into range, so 40 clips become 30 and an empty clips field becomes 1.
      await save(({ selected, clips, dailyUsd }) =>
        settingsStore.saveConfig(videoGenPayload(parseMediaModelKey(selected), clips, dailyUsd)),
      );
      return t('Сохранено');
    });
  };
  const test = () =>
    act('test', async () => {
      // The automatic choice is sent as an empty object, which names no model. The check uses the
      // selection in the form even if it has not been saved.
      const { ok, message } = await testMedia656(engine.api, 'videos', choice ?? {});
      // A negative answer is still a normal result and becomes a notice: the engine's message if
      // there is one, else the general text.
      return ok ? t('Видео работает.') : message || t('Проверка не прошла.');
    });

  // With noValidate the browser lets numbers outside the limits through, and videoGenPayload
  // corrects them. The check also needs at least one listed model, but saving does not, so limits
  // can be set before a model is available. The notice and the error stand outside the form and
  // stay visible when the retry view replaces it.
  return (
    <AdvancedCard
      data-r19j-video=""
      eyebrow={t('Видео')}
      heading={t('Генерация видео')}
      icon={<Clapperboard aria-hidden="true" />}
      about={t(
        'Показаны только видеомодели, доступные с вашими ключами. Дневной лимит защищает от лишних расходов.',
      )}
    >
      {mediaError ? (
        <UnavailableState
          title={t('Список видеомоделей недоступен')}
          description={mediaError}
          onRetry={settingsStore.loadMediaModels}
        />
      ) : (
        <form noValidate onSubmit={submit}>
          <SelectField
            label={t('Видеомодель')}
            data-r19j-video-model=""
            hint={listed && describeClip(listed, t)}
            value={form.selected}
            options={[
              ['', models.length > 0 ? t('Автоматически') : t('Нет доступных моделей')],
              ...mediaModelOptions(models, form.selected),
            ]}
            onChange={(selected) => change({ selected })}
          />
          <div className="advanced-card__pair">
            <NumberField
              label={t('Роликов за ответ (1–30)')}
              {...{ min: 1, max: 30 }}
              dataAttribute="data-r19j-video-max"
              value={form.clips}
              onChange={(clips) => change({ clips })}
            />
            <NumberField
              isAmount
              label={t('Лимит в день, $ (0–1000)')}
              {...{ min: 0, max: 1000 }}
              dataAttribute="data-r19j-video-daily"
              value={form.dailyUsd}
              onChange={(dailyUsd) => change({ dailyUsd })}
            />
          </div>
          <CardActions isBusy={running !== null}>
            <Button
              variant="primary"
              type="submit"
              data-r19j-video-save=""
              disabled={running !== null || !config}
            >
              {running === 'save' && <Spinner />}
              {t('Сохранить')}
            </Button>
            <Button
              data-r19j-video-test=""
              disabled={running !== null || models.length === 0}
              onClick={test}
            >
              {running === 'test' && <Spinner />}
              {t('mig.check')}
            </Button>
          </CardActions>
        </form>
      )}
      {notice && <p role="status">{notice}</p>}
      {error && <p role="alert">{error}</p>}
    </AdvancedCard>
  );
}
