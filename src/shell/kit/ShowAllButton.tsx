import { useI18n } from '../../i18n/I18nProvider';
import { Button } from './Button';

interface ShowAllButtonProps {
  isOpen: boolean;
  onChange: (isOpen: boolean) => void;
}

/** Shows the whole of a shortened text, or only its beginning again. */
export function ShowAllButton({ isOpen, onChange }: ShowAllButtonProps) {
  const { t } = useI18n();
  return (
    <Button variant="ghost" size="sm" aria-expanded={isOpen} onClick={() => onChange(!isOpen)}>
      {isOpen ? t('Свернуть') : t('Показать полностью')}
    </Button>
  );
}
