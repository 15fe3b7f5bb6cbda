/*
 * Shows the bots and threads in a layer that opens on a page event. MobileDrawer holds just the
 * open flag and mounts OpenDrawer while it is set, so the contents are built anew at each opening.
 * Opening a thread, creating a bot and the entries at the foot go through closeAndRun, which
 * closes the drawer and then runs the action. The device profile decides which of the optional
 * parts appear.
 */
import { Brain, CalendarClock, type LucideIcon, Search, Settings, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { emitPageEvent, onPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { useDeviceProfile } from '../../device/useDeviceProfile';
import { Button } from '../../kit/Button';
import { IconButton } from '../../kit/IconButton';
import { Layer } from '../../kit/Layer';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { ProfileViewsButton } from '../profile/ProfileViewsButton';
import { DrawerLists } from './DrawerLists';
import { ModeSwitch } from './ModeSwitch';
import './MobileDrawer.css';

/**
 * The name joins the sender and the listener. The event has an effect just while a MobileDrawer is
 * mounted.
 */
export const OPEN_MOBILE_DRAWER_EVENT = 'tolva:open-mobile-drawer566';

interface FootEntryProps {
  icon: LucideIcon;
  text: string;
  onClick: () => void;
}

/**
 * The rest properties go straight to the button. They are not declared in FootEntryProps, so
 * callers pass them by spreading an object, where TypeScript does not report unknown properties.
 * Besides data attributes they can carry aria-label and title.
 */
function FootEntry({ icon: Icon, text, onClick, ...data }: FootEntryProps) {
  return (
    <button type="button" onClick={onClick} {...data}>
      <Icon aria-hidden="true" />
      {text}
    </button>
  );
}

/**
 * The entries hand their callbacks to leave instead of calling them, because leave has to close
 * the drawer first. Settings needs an argument, so its callback is wrapped once more.
 */
function DrawerFoot({ leave }: { leave: (go: () => void) => void }) {
  const { t } = useI18n();
  const { onOpenAutomations, onOpenMemory, onOpenSearch, onOpenSettings } =
    useWorkspace().callbacks;
  return (
    <div className="drawer566__foot drawer566__foot--r13b">
      <FootEntry
        icon={CalendarClock}
        text={t('Автоматизации')}
        onClick={() => leave(onOpenAutomations)}
        {...{ 'data-drawer-auto578': '' }}
      />
      <FootEntry
        icon={Brain}
        text={t('mv4.memory_row')}
        onClick={() => leave(onOpenMemory)}
        {...{
          'data-drawer-memory-r13b': '',
          'aria-label': t('Инструменты и память'),
          title: t('mv4.memory_row'),
        }}
      />
      <FootEntry icon={Search} text={t('mv4.search')} onClick={() => leave(onOpenSearch)} />
      <FootEntry
        icon={Settings}
        text={t('Настройки')}
        onClick={() => leave(() => onOpenSettings('account'))}
      />
    </div>
  );
}

function OpenDrawer({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // The button for a new bot needs both this callback and the showBotSkillBuilders capability;
  // without either one it is not drawn.
  const { onCreate } = callbacks;
  // With useBottomNav the foot of the drawer is left out, and showSimpleAdvancedSwitch decides
  // whether the mode switch is shown.
  const { capabilities } = useDeviceProfile();
  // The drawer closes first, so that it does not cover what opens.
  const closeAndRun = (go: () => void) => {
    // Closing just schedules a state update, so go still runs within the same click, before this
    // component unmounts.
    onClose();
    go();
  };
  return (
    <Layer
      label={t('Боты и диалоги')}
      onClose={onClose}
      className="drawer566"
      dataAttributes={{ 'data-drawer566': '' }}
      scrimClass="drawer566__scrim"
      windowClass="drawer566__panel"
      windowDataAttributes={{ 'data-drawer-fullscreen-r12': '' }}
      closeLabel={t('Закрыть меню')}
    >
      <header className="drawer566__head">
        <strong>{t('Боты и диалоги')}</strong>
        <ProfileViewsButton className="button button--ghost button--icon" onBeforeOpen={onClose} />
        <IconButton label={t('Закрыть меню')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <div className="drawer566__scroll">
        <div className="drawer566__actions">
          <Button
            variant="primary"
            className="drawer566__primary"
            data-drawer-new-chat566=""
            onClick={() => {
              // Here the order is the reverse of closeAndRun: the event goes out first and the
              // drawer closes after it.
              emitPageEvent('tolva:start-fresh');
              onClose();
            }}
          >
            {t('+ Новый чат')}
          </Button>
          {onCreate && capabilities.showBotSkillBuilders && (
            <Button
              className="drawer566__secondary"
              data-drawer-create-bot566=""
              onClick={() => closeAndRun(onCreate)}
            >
              {t('Создать бота')}
            </Button>
          )}
          <Screen
            name="HaveCodeButton"
            as="background"
            props={{ className: 'r19-have-code--drawer', onBeforeOpen: onClose }}
          />
        </div>
        {capabilities.showSimpleAdvancedSwitch && <ModeSwitch place="drawer" />}
        <DrawerLists
          onOpen={(botId, threadId) => closeAndRun(() => engine.selectThread(botId, threadId))}
        />
      </div>
      {!capabilities.useBottomNav && <DrawerFoot leave={closeAndRun} />}
    </Layer>
  );
}

/** The bots and threads of the classic interface in windows without room for the sidebar. */
export function MobileDrawer() {
  const [isOpen, setIsOpen] = useState(false);
  // The arrow function has no braces on purpose of its result: what onPageEvent returns becomes
  // the cleanup of the effect. The empty list subscribes once per mount. A second event while the
  // drawer is open sets true again and changes nothing.
  useEffect(() => onPageEvent(OPEN_MOBILE_DRAWER_EVENT, () => setIsOpen(true)), []);
  return isOpen ? <OpenDrawer onClose={() => setIsOpen(false)} /> : null;
}
