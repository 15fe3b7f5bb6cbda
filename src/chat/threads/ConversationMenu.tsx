/*
 * Holds a single nullable view that decides whether the menu, one dialog or nothing is mounted, so
 * two of them cannot be open together. The trigger button and two page events set the view, menu
 * entries switch it through onView, and a dialog clears it through onClose. Entries and dialogs
 * are loaded lazily, and nothing is shown in their place while they load.
 */
import { Ellipsis } from 'lucide-react';
import { Suspense, useEffect, useRef, useState } from 'react';
import { onPageEvents } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import './ConversationMenu.css';

/**
 * All four dialogs use this loader, so opening the first one also brings in the code of the
 * others.
 */
const loadDialogs = () => import('./menu/dialogs');
const ConversationEntries = lazyNamed(
  () => import('./menu/ConversationEntries'),
  'ConversationEntries',
);
const FindDialog = lazyNamed(loadDialogs, 'FindDialog');
const InspectorDialog = lazyNamed(loadDialogs, 'InspectorDialog');
const RenameDialog = lazyNamed(loadDialogs, 'RenameDialog');
const MarkdownExportModal = lazyNamed(loadDialogs, 'MarkdownExportModal');

/** The open view: the menu itself or a dialog that was opened from it. */
export type MenuView = 'menu' | 'find' | 'rename' | 'inspector' | 'export';

/**
 * The menu of the open conversation, with all actions that have no button of their own in the
 * header.
 */
export function ConversationMenu() {
  const { t } = useI18n();
  const [view, setView] = useState<MenuView | null>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  const close = () => setView(null);
  // True for the menu only. While a dialog is open the trigger counts as collapsed, and a click on
  // it would replace the dialog with the menu.
  const isOpen = view === 'menu';

  // The handlers use nothing but the state setter, which stays the same between renders, so one
  // subscription per mount is enough. The value that onPageEvents returns serves as the cleanup.
  useEffect(
    () =>
      onPageEvents({
        'tolva:open-conversation-menu': () => setView('menu'),
        'tolva:find-conversation': () => setView('find'),
      }),
    [],
  );

  const label = t('Меню диалога');
  return (
    <div className="conversation-menu-463">
      <IconButton
        ref={trigger}
        className="conversation-menu-trigger-463"
        label={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setView(isOpen ? null : 'menu')}
      >
        <Ellipsis aria-hidden="true" />
      </IconButton>
      <Suspense fallback={null}>
        {isOpen && <ConversationEntries label={label} trigger={trigger} onView={setView} />}
        {view === 'find' && <FindDialog onClose={close} />}
        {view === 'rename' && <RenameDialog onClose={close} />}
        {view === 'inspector' && <InspectorDialog onClose={close} />}
        {view === 'export' && <MarkdownExportModal onClose={close} />}
      </Suspense>
    </div>
  );
}
