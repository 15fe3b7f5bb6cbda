/*
 * Draws the button that expands or collapses a list; the parent owns the state and receives the
 * opposite of isOpen on a click.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';

interface MoreToggleProps {
  isOpen: boolean;
  onChange: (isOpen: boolean) => void;
}

export function MoreToggle({ isOpen, onChange }: MoreToggleProps) {
  const { t } = useI18n();
  return (
    <Button
      variant="ghost"
      size="sm"
      className="bot-profile-more"
      aria-expanded={isOpen}
      onClick={() => onChange(!isOpen)}
    >
      {isOpen ? t('Свернуть список') : t('Показать ещё')}
    </Button>
  );
}
