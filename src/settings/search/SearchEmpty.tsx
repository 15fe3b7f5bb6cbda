/*
 * Renders the message shown when a search finds nothing. The advice depends on `isScoped`: a
 * limited search suggests lifting the limit, an open one suggests other spellings. The reset
 * itself is left to the parent through `onReset`.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';

interface SearchEmptyProps {
  isScoped: boolean;
  onReset: () => void;
}

export function SearchEmpty({ isScoped, onReset }: SearchEmptyProps) {
  const { t } = useI18n();
  return (
    <div className="tolva-search-empty">
      <strong>{t('Совпадений пока нет')}</strong>
      <p>
        {isScoped
          ? t('Измените текст или снимите ограничение ботом.')
          : t(
              'Попробуйте имя или роль бота кириллицей или латиницей. По тексту поиск идёт отдельно ниже.',
            )}
      </p>
      <Button size="sm" onClick={onReset}>
        {t('Сбросить поиск')}
      </Button>
    </div>
  );
}
