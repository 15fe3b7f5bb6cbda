/*
 * Builds a prompt for an AI-drawn twin and takes the finished picture back, inside a collapsible
 * `details` element. The chosen style, the colour name and the bot name determine the prompt,
 * which is shown in a read-only field and also given to `PromptButtons`. The picture returns
 * either as pasted text through `onPaste` or as a file through `photo.read`, whose second argument
 * switches the photo style to `original`.
 */
import { ChevronRight, ImageUp } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { buildTwinPrompt, type TwinStyle, twinStyles } from '../photo/prompts';
import { ChoiceGroup } from './ChoiceGroup';
import { PasteBox } from './PasteBox';
import { PhotoButton } from './PhotoButton';
import { PromptButtons } from './PromptButtons';
import type { PhotoEditor } from './usePhotoEditor';

interface TwinSectionProps {
  photo: PhotoEditor;
  colorName: string;
  botName: string;
  onPaste: (text: string) => boolean | Promise<boolean>;
  onLeaveForChat: (() => void) | undefined;
}

/**
 * The group gets bare ids as its items, and each label is looked up in `twinStyles` when an item
 * is drawn.
 */
const styleIds = twinStyles.map(({ id }) => id);

/** Lets a bot draw an avatar from a photo, and accepts the result. */
export function TwinSection({
  photo,
  colorName,
  botName,
  onPaste,
  onLeaveForChat,
}: TwinSectionProps) {
  const { t } = useI18n();
  // This style only shapes the prompt. It is separate from `photo.style`, which filters the loaded
  // pixels, and it starts at `editorial` again whenever the section is mounted anew.
  const [style, setStyle] = useState<TwinStyle>('editorial');
  // Computed in each render, so the visible text and the text that is sent or copied are the same.
  const prompt = buildTwinPrompt(style, colorName, botName);
  return (
    <details className="r18-studio__twin" data-r18-twin-ai="">
      <summary>
        <ChevronRight aria-hidden="true" />
        <span aria-hidden="true">✨</span>
        {t('Двойник с ИИ')}
      </summary>
      <ChoiceGroup
        label={t('Стиль двойника')}
        className="r18-studio__chips"
        items={styleIds}
        chosen={style}
        onChoose={setStyle}
        itemAttribute="data-r18-ai-style"
        itemClass="r18-studio__pill"
      >
        {(id) => twinStyles.find((item) => item.id === id)?.label}
      </ChoiceGroup>
      <p className="r18-studio__note">
        {t(
          'Промпт уйдёт в чат бота: прикрепите фото и отправьте. Бот ответит по вашей подписке; Tolva ничего не платит и фото не хранит.',
        )}
      </p>
      <PromptButtons
        prompt={prompt}
        sendLabel={t('Создать двойника с ИИ')}
        sendAttribute="data-r18-ai-send"
        copyAttribute="data-r18-ai-copy"
        onLeaveForChat={onLeaveForChat}
      />
      <textarea
        className="text-input"
        rows={3}
        readOnly
        aria-label={t('Промпт')}
        value={prompt}
        data-r18-ai-prompt=""
      />
      <PasteBox
        placeholder={t('Вставьте SVG или data:image от бота…')}
        isBusy={photo.isBusy}
        onPaste={onPaste}
      />
      <PhotoButton
        dataAttribute="data-r18-twin-upload"
        inputDataAttribute="data-r18-twin-input"
        isBusy={photo.isBusy}
        onFile={(file) => photo.read(file, true)}
      >
        <ImageUp aria-hidden="true" />
        {t('Загрузить готового двойника')}
      </PhotoButton>
    </details>
  );
}
