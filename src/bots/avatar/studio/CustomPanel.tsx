import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { buildMascotPrompt } from '../photo/prompts';
import { PasteBox } from './PasteBox';
import { PromptButtons } from './PromptButtons';

interface CustomPanelProps {
  hasSvg: boolean;
  isBusy: boolean;
  colorName: string;
  botName: string;
  onPaste: (text: string) => boolean | Promise<boolean>;
  onReset: () => void;
  onLeaveForChat: (() => void) | undefined;
}

/** A mascot that a bot draws from a few words. */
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
  const [wish, setWish] = useState('');
  return (
    <section data-r18-custom-panel="">
      <input
        // Enter must not send the form in which the studio may stand.
        form=""
        className="text-input"
        maxLength={140}
        aria-label={t('Опишите персонажа')}
        placeholder={t('Персонаж: «спокойная сова в очках»')}
        value={wish}
        data-r18-custom-desc=""
        onChange={(event) => setWish(event.target.value)}
      />
      <PromptButtons
        prompt={buildMascotPrompt(wish, colorName, botName)}
        sendLabel={t('Создать с ИИ')}
        sendMark="data-r18-custom-ai"
        copyMark="data-r18-custom-copy"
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
