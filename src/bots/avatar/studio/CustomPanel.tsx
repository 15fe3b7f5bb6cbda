/*
 * Brings a drawn mascot into the studio in two steps: the typed description goes into a prompt to
 * send or copy, and the SVG code that comes back is pasted here and handed to onPaste. The prompt
 * is rebuilt on each render, so it follows the typing, the colour and the bot's name. Checking and
 * storing the drawing is left to the caller.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { buildMascotPrompt } from '../photo/prompts';
import { PasteBox } from './PasteBox';
import { PromptButtons } from './PromptButtons';

interface CustomPanelProps {
  /**
   * The button that calls onReset is shown only while this is true.
   */
  hasSvg: boolean;
  isBusy: boolean;
  colorName: string;
  botName: string;
  /**
   * Tells whether the text was accepted; the answer may come later, as the studio waits for a
   * pasted picture to be read.
   */
  onPaste: (text: string) => boolean | Promise<boolean>;
  onReset: () => void;
  onLeaveForChat: (() => void) | undefined;
}

/** Lets a bot draw a mascot from the user's description. */
export function CustomPanel({
  hasSvg,
  isBusy,
  colorName,
  botName,
  onPaste,
  onReset,
  onLeaveForChat,
}: CustomPanelProps) {
  const { t } = useI18n();
  // Lives only as long as the panel: the studio unmounts it when another tab opens, and the text
  // is lost.
  const [description, setDescription] = useState('');
  return (
    <section data-r18-custom-panel="">
      <input
        // Detaches the field from a surrounding form, which Enter would submit.
        form=""
        className="text-input"
        maxLength={140}
        aria-label={t('Опишите персонажа')}
        placeholder={t('Персонаж: «спокойная сова в очках»')}
        value={description}
        data-r18-custom-desc=""
        onChange={(event) => setDescription(event.target.value)}
      />
      <PromptButtons
        prompt={buildMascotPrompt(description, colorName, botName)}
        sendLabel={t('Создать с ИИ')}
        sendAttribute="data-r18-custom-ai"
        copyAttribute="data-r18-custom-copy"
        onLeaveForChat={onLeaveForChat}
      />
      <PasteBox placeholder={t('Вставьте SVG-код персонажа…')} isBusy={isBusy} onPaste={onPaste} />
      <p className="r18-studio__note">
        {t('SVG проходит строгую проверку: никаких скриптов, ссылок, стилей и картинок.')}
      </p>
      {hasSvg && (
        <button
          type="button"
          className="r18-studio__link"
          data-r18-custom-reset=""
          onClick={onReset}
        >
          {t('Вернуться к мордочкам')}
        </button>
      )}
    </section>
  );
}
