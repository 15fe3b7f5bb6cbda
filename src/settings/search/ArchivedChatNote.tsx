/*
 * Renders a status line with a single button for an archived search result. It keeps no state: the
 * parent decides when it appears, and `isOpening` disables the button so that a second click
 * cannot start another opening.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';

interface ArchivedChatNoteProps {
  isOpening: boolean;
  onOpen: () => void;
}

/** Explains that the selected chat is archived, and offers to restore and open it. */
export function ArchivedChatNote({ isOpening, onOpen }: ArchivedChatNoteProps) {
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
