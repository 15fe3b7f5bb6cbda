import { FileDown } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

interface SavePageFileProps {
  isReady: boolean;
  onSave: () => void;
}

/** The button that saves the page as a file, as an alternative to a link. */
export function SavePageFile({ isReady, onSave }: SavePageFileProps) {
  const { t } = useI18n();
  return (
    <div className="canvas-seq78__file">
      <Button disabled={!isReady} onClick={onSave}>
        <FileDown aria-hidden />
        {t('Сохранить файлом')}
      </Button>
      <p className="canvas-seq78__hint">
        {t('Файл можно отправить кому угодно: он откроется в браузере и без ссылки.')}
      </p>
    </div>
  );
}
