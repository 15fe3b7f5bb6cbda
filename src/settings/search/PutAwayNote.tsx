import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';

interface PutAwayNoteProps {
  isOpening: boolean;
  onOpen: () => void;
}

/** Says where a chat lies that was found, and brings it back from there. */
export function PutAwayNote({ isOpening, onOpen }: PutAwayNoteProps) {
  const { t } = useI18n();
  return (
    <p className="tolva-search-put-away" role="status">
      <span>{t('Этот чат в архиве.')}</span>
      <Button
        size="sm"
        variant="primary"
        disabled={isOpening}
        onMouseDown={preventFocusLoss}
        onClick={onOpen}
      >
        {t('Вернуть и открыть')}
      </Button>
    </p>
  );
}
