/*
 * Shows which OpenAI key is used for images and combines two key forms, the custom server form and
 * the limits form in one card. The forms hand their work to act, which runs it under a name, so
 * one running value disables their buttons together and the matching name decides which spinner
 * turns. Successful work is followed by a reload of the media models. The outcome of a check is
 * kept in result, while the error of an action comes from useAction.
 */
import { KeyRound } from 'lucide-react';
import { useState } from 'react';
import { testMedia656 } from '../../engine/endpoints/media';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { ImageKeyForm } from './ImageKeyForm';
import { ImageLimitsForm } from './ImageLimitsForm';
import { ImageServerForm } from './ImageServerForm';
import { imageKeySource } from './mediaModels';

/**
 * The keys are the return values of imageKeySource, which looks for the separate image key first
 * and for the general one second.
 */
const sources = {
  image: 'OpenAI для картинок: отдельный ключ (он важнее общего ключа OpenAI).',
  openai: 'OpenAI для картинок: общий ключ OpenAI.',
  none: 'Ключа OpenAI для картинок пока нет.',
};

/**
 * The settings for image generation besides the main model: keys, a custom server, the fallback
 * model and limits.
 */
export function ImageExtrasCard() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const [result, setResult] = useState<string | null>(null);
  const { running, run, error } = useAction();
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on every render.
  if (!config) return null;
  const { image } = config.parity656;
  const source = imageKeySource(config);

  /**
   * Reloads the image models after each change, because keys and servers decide which are
   * available.
   */
  const act = async (name: string, work: () => Promise<unknown>) => {
    // Clears the previous check result first, so that it does not stand beside the outcome of a
    // new action.
    setResult(null);
    const isDone = await run(name, work);
    // The reload is not awaited, so the action ends without waiting for the list. The returned
    // flag tells the server form whether it must empty its typed key.
    if (isDone) void settingsStore.loadMediaModels();
    return isDone;
  };
  // The name must equal the name prop of the key form, or that prop plus "Remove", otherwise the
  // button shows no spinner.
  const saveImageConfig = (name: string, imageGen: object) =>
    act(name, () => settingsStore.saveProviderConfig({ imageGen }));
  const test = () =>
    act('test', async () => {
      // A check that answers ok: false still counts as completed work, so its message appears as a
      // status and not as an alert. The empty object means that no particular model is named.
      const { ok, message } = await testMedia656(engine.api, 'images', {});
      setResult(ok ? t('Картинки работают.') : message || t('Проверка не прошла.'));
    });

  return (
    <AdvancedCard
      data-r19j-image-extras=""
      eyebrow={t('Картинки')}
      heading={t('Ключи, запасная модель и лимиты')}
      icon={<KeyRound aria-hidden="true" />}
    >
      <p data-r19j-image-key-source={source}>{t(sources[source])}</p>
      <ImageKeyForm
        label={t('Отдельный ключ OpenAI для картинок')}
        dataAttribute="data-r19j-image-key"
        placeholder="sk-…"
        isSaved={image.openaiConfigured}
        running={running}
        name="imageKey"
        onSave={(key) => saveImageConfig('imageKey', { key })}
        onRemove={() => saveImageConfig('imageKeyRemove', { key: '' })}
      />
      <ImageKeyForm
        label={t('Ключ Gemini для картинок')}
        dataAttribute="data-r19j-image-gemini-key"
        placeholder="AIza…"
        isSaved={image.geminiConfigured}
        running={running}
        name="geminiKey"
        onSave={(geminiKey) => saveImageConfig('geminiKey', { geminiKey })}
      />
      <ImageServerForm config={config} running={running} onSave={(work) => act('custom', work)} />
      <ImageLimitsForm
        config={config}
        running={running}
        onSave={(work) => act('limits', work)}
        onTest={test}
      />
      {result && <p role="status">{result}</p>}
      {error && <p role="alert">{error}</p>}
    </AdvancedCard>
  );
}
