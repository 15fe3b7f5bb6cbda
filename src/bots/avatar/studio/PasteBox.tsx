import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';

interface PasteBoxProps {
  placeholder: string;
  isBusy: boolean;
  /** Called with the pasted text. Resolves to false if the text is not a valid avatar. */
  onPaste: (text: string) => boolean | Promise<boolean>;
}

/** A text field for an SVG or image that a bot has created. */
export function PasteBox({ placeholder, isBusy, onPaste }: PasteBoxProps) {
  const { t } = useI18n();
  const [text, setText] = useState('');
  const source = text.trim();
  const apply = async () => {
    if (await onPaste(source)) setText('');
  };
  return (
    <div className="r18-studio__paste" data-r18-paste="">
      <textarea
        className="text-input"
        rows={3}
        spellCheck={false}
        aria-label={t('Вставить результат')}
        placeholder={placeholder}
        value={text}
        data-r18-paste-input=""
        onChange={(event) => setText(event.target.value)}
      />
      <Button size="sm" disabled={!source || isBusy} data-r18-paste-apply="" onClick={apply}>
        {t('Вставить результат')}
      </Button>
    </div>
  );
}
