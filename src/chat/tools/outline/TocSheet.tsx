/*
 * Renders the chat's outline entries in a dialog with a close button. Picking an entry closes the
 * dialog and then starts the jump, whose result is ignored.
 */
import { X } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { useLayer } from '../../../shell/kit/useLayer';
import { jumpToMessage } from './jumpToMessage';
import { OutlineList } from './OutlineList';
import type { OutlineItem } from './outline';

interface TocSheetProps {
  items: OutlineItem[];
  onClose: () => void;
}

export function TocSheet({ items, onClose }: TocSheetProps) {
  const { t } = useI18n();
  // Selects the first button inside a list item, not the close button in the header. It yields
  // null when the list is empty.
  const sheet = useLayer(onClose, (element) => element.querySelector('li button'));
  const jump = (id: string) => {
    onClose();
    void jumpToMessage(id);
  };
  return (
    <div
      ref={sheet}
      className="w3b-sheet-seq69"
      role="dialog"
      aria-label={t('Оглавление чата')}
      data-toc-sheet-seq69
    >
      <header>
        {t('Оглавление')}
        <IconButton label={t('Закрыть оглавление')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <OutlineList items={items} onPick={jump} />
    </div>
  );
}
