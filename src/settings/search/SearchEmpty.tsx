import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

interface SearchEmptyProps {
  isScoped: boolean;
  /** Only settings were looked for. */
  isAboutSettings: boolean;
  onReset: () => void;
}

export function SearchEmpty({ isScoped, isAboutSettings, onReset }: SearchEmptyProps) {
  const { t } = useI18n();
  return (
    <div className="tolva-search-empty">
      <strong>{t('Совпадений пока нет')}</strong>
      <p>
        {isScoped
          ? t('Измените текст или снимите ограничение ботом.')
          : isAboutSettings
            ? t('Попробуйте другое слово, например «тема», «ключ» или «копия».')
            : t('Проверьте написание или попробуйте другое слово.')}
      </p>
      <Button size="sm" onClick={onReset}>
        {t('Сбросить поиск')}
      </Button>
    </div>
  );
}
