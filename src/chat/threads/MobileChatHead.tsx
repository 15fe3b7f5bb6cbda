/*
 * Shows a threads button and a menu button for the selected bot, and renders nothing without one.
 * One nullable view decides which of the menu, the threads sheet or the archive sheet is open. The
 * menu's entries come from listHeadMenuEntries in two groups, built from the workspace callbacks,
 * the props and the archiver for the open chat. An entry's action runs after the click has been
 * handled, so it can set the view to a sheet once the menu has closed.
 */
import { EllipsisVertical, MessagesSquare } from 'lucide-react';
import { type RefObject, Suspense, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { MenuEntry, MenuPanel, MenuSeparator } from '../../shell/kit/MenuPanel';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getChatArchiver } from './menu/archiveThread';
import { type HeadMenuEntry, listHeadMenuEntries } from './phone/headMenuEntries';
import { PhoneSheet } from './phone/PhoneSheet';
import './MobileChatHead.css';

/**
 * Loaded when the threads sheet is first opened, so that the header itself does not need its code.
 */
const MobileThreadsSheet = lazyNamed(
  () => import('./phone/MobileThreadsSheet'),
  'MobileThreadsSheet',
);

export interface MobileChatHeadProps {
  onOpenProfile?: () => void;
  onOpenFiles?: () => void;
}

type View = 'menu' | 'threads' | 'archive';

interface HeadMenuProps {
  /**
   * The first group is shown above the separator and the second below it. The separator is
   * rendered even if a group is empty.
   */
  groups: [HeadMenuEntry[], HeadMenuEntry[]];
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
}

function HeadMenu({ groups: [tools, screens], trigger, onClose }: HeadMenuProps) {
  const { t } = useI18n();
  // The entry's key serves both as the React key and as the value of the data attribute, so it has
  // to be unique across the two groups. The label is a translation key, not finished text.
  const renderEntry = ({ key, label, icon: Icon, act }: HeadMenuEntry) => (
    <MenuEntry
      key={key}
      className="mv4-cmenu__item"
      icon={<Icon aria-hidden="true" />}
      label={t(label)}
      dataAttributes={{ 'data-mv4-cmenu-item': key }}
      // The menu must close before the action opens something else.
      onClick={() => setTimeout(act)}
    />
  );
  return (
    <MenuPanel
      className="mv4-cmenu"
      label={t('mv4.menu')}
      dataAttributes={{ 'data-mv4-cmenu': '' }}
      trigger={trigger}
      onClose={onClose}
    >
      {tools.map(renderEntry)}
      <MenuSeparator />
      {screens.map(renderEntry)}
    </MenuPanel>
  );
}

/** Buttons for the bot's threads and the chat's tools, for phones. */
export function MobileChatHead({ onOpenProfile, onOpenFiles }: MobileChatHeadProps) {
  const { t } = useI18n();
  const { engine, navigation, callbacks } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const [view, setView] = useState<View | null>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  // Shared by the menu and both sheets. It sets the view to null whatever is open, so a close that
  // arrives late would also remove a sheet opened in the meantime.
  const close = () => setView(null);
  const isMenu = view === 'menu';
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // whether or not a bot is selected.
  if (!bot) return null;

  return (
    <div className="mv4-chat-head" data-mv4-chat-head>
      <IconButton
        className="mv4-ci mv4-ci--tasks"
        data-mv4-tasks
        label={t('mv4.tasks')}
        onClick={() => setView('threads')}
      >
        <MessagesSquare aria-hidden="true" />
      </IconButton>
      <IconButton
        ref={trigger}
        className={`mv4-ci mv4-ci--more${isMenu ? ' is-open' : ''}`}
        data-mv4-more
        label={t('Меню диалога')}
        aria-haspopup="menu"
        aria-expanded={isMenu}
        onClick={() => setView(isMenu ? null : 'menu')}
      >
        <EllipsisVertical aria-hidden="true" />
      </IconButton>
      {isMenu && (
        <HeadMenu
          groups={listHeadMenuEntries({
            ...callbacks,
            onOpenProfile,
            onOpenFiles,
            onArchiveChat: getChatArchiver(engine, navigation),
            // Replaces the menu with the archive sheet. This relies on the deferred action: if the
            // menu's close came after this call, the view would end as null and the sheet would
            // not appear.
            onArchive: () => setView('archive'),
          })}
          trigger={trigger}
          onClose={close}
        />
      )}
      {view === 'threads' && (
        <Suspense fallback={null}>
          <MobileThreadsSheet onClose={close} />
        </Suspense>
      )}
      {view === 'archive' && (
        <PhoneSheet title={t('mv4.archive')} dataAttribute="data-mv4-archive-sheet" onClose={close}>
          <Screen name="ArchiveBotControl" as="background" props={{ bot, onArchived: close }} />
        </PhoneSheet>
      )}
    </div>
  );
}
