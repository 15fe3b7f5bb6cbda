/*
 * Lets the user pick the main image model or leave the choice automatic. The select field works
 * with one string per model, made by mediaModelKey from the saved configuration and split again by
 * parseMediaModelKey on saving. Before the options are built, the saved model is added to the
 * catalog if it is missing there, so an old choice remains visible. A catalog error replaces the
 * form, and the empty state appears only if there is neither a listed nor a saved model.
 */
import { ImageIcon } from 'lucide-react';
import type { FormEvent } from 'react';
import type { MediaModel } from '../../engine/endpoints/media';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { SelectField } from '../../shell/kit/SelectField';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { CardActions } from '../CardActions';
import { useConfigValues } from '../useConfigForm';
import { mediaModelKey, mediaModelOptions, parseMediaModelKey } from './mediaModels';

/** Adds the saved model at the top if the catalog does not contain it. */
function addSavedModel(
  models: MediaModel[],
  primary: EngineConfig['imagePrimary'],
  label: string,
): MediaModel[] {
  // Compares provider and model together, because two providers can offer a model with the same
  // name. With no saved model this is false, and the next line handles that case.
  const isListed = models.some((one) => primary && mediaModelKey(one) === mediaModelKey(primary));
  if (!primary || isListed) return models;
  // The saved choice has no display name, so the provider id takes its place. The result is a new
  // array, which leaves the list in the store unchanged.
  return [{ ...primary, providerName: primary.provider, label }, ...models];
}

/** Selects the main model for image generation. */
export function ImageModelCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  // This is null both while the configuration is missing and when the choice is automatic. The
  // save button therefore checks config itself.
  const primary = config?.imagePrimary ?? null;
  const listed = useStore(settingsStore, (state) => state.mediaModels);
  const mediaError = useStore(settingsStore, (state) => state.mediaError);
  // An empty string stands for the automatic choice, which is also the value of the first option.
  const { form, isSaved, change, save } = useConfigValues(config, (latest) => ({
    selected: latest?.imagePrimary ? mediaModelKey(latest.imagePrimary) : '',
  }));
  const { running, run, error } = useAction();
  // Marks the added entry as the current one. The text is used only if the saved model is not in
  // the catalog.
  const current = t('{value0} · текущая', { value0: primary?.model ?? '' });
  const models = addSavedModel(listed, primary, current);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // This card has a single action, so its spinner needs no comparison with the name.
    return run('save', () =>
      save(({ selected }) => {
        const choice = parseMediaModelKey(selected);
        // "old::m1" becomes a primary of provider old and model m1. An empty value gives no
        // choice, and then both fields are sent as null to clear what was saved.
        const imageGen = choice ? { primary: choice } : { primary: null, provider: null };
        return settingsStore.saveConfig({ imageGen });
      }),
    );
  };

  // The length check uses the extended list, so the form still appears for a saved model when the
  // catalog is empty, and the user can reset it.
  return (
    <AdvancedCard
      eyebrow={t('Картинки')}
      heading={t('Модель для генерации картинок')}
      icon={<ImageIcon aria-hidden="true" />}
      about={t(
        'Показаны только модели, доступные с подключёнными ключами. Сохранение не создаёт картинку.',
      )}
    >
      {mediaError ? (
        <UnavailableState
          title={t('Список моделей картинок недоступен')}
          description={mediaError}
          onRetry={settingsStore.loadMediaModels}
        />
      ) : models.length > 0 ? (
        <form onSubmit={submit}>
          <SelectField
            label={t('Основная модель')}
            value={form.selected}
            options={[['', t('Автоматически')], ...mediaModelOptions(models, form.selected)]}
            onChange={(selected) => change({ selected })}
          />
          <CardActions isBusy={running !== null} isSaved={isSaved}>
            <Button variant="primary" type="submit" disabled={running !== null || !config}>
              {running && <Spinner />}
              {t('Сохранить выбор')}
            </Button>
          </CardActions>
        </form>
      ) : (
        <EmptyState
          compact
          icon={<ImageIcon />}
          title={t('Модели картинок не подключены')}
          description={t('Добавьте поддерживаемый API-ключ выше, затем обновите список.')}
          action={<Button onClick={settingsStore.loadMediaModels}>{t('Проверить снова')}</Button>}
        />
      )}
      {error && <p role="alert">{error}</p>}
    </AdvancedCard>
  );
}
