/*
 * Shows the account menu as a small dialog: a header with the user, the language and the model
 * usage, then buttons built from one array of actions. Its data comes from the engine store
 * through selectors, and the actions lead to navigation, to a workspace callback or to the
 * parent's `onDialog`. The parent owns the open state, so the popover can only ask to be closed
 * through `onClose`. Focus moves into the list on mount and, if it is still inside, back to the
 * trigger on unmount.
 */
import {
  AppWindow,
  CalendarClock,
  LogOut,
  type LucideIcon,
  MonitorSmartphone,
  Network,
  Newspaper,
  QrCode,
  Settings,
  Sparkles,
  UserRound,
  UsersRound,
} from 'lucide-react';
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { WeeklyUsageMeter } from '../../models/usage/WeeklyUsageMeter';
import { formatShortcut } from '../../shell/device/formatShortcut';
import type { EngineValues } from '../../shell/engineState/types';
import { useOutsideClick } from '../../shell/kit/useOutsideClick';
import { useStore } from '../../shell/kit/useStore';

import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useSessionInfo } from './useSessionInfo';
import '../../shell/kit/MenuPanel.css';
import './ProfileMenu.css';

interface ProfileAction {
  id: string;
  label: string;
  Icon: LucideIcon;
  /**
   * A falsy value removes the entry from the list; it is not shown as disabled.
   */
  act: (() => void) | false | undefined;
  /**
   * Drawn after the label, such as a shortcut or a status dot.
   */
  end?: ReactNode;
}

/**
 * One matching task in one bot is enough. A task must be an automation, be busy and not be
 * archived, so a busy ordinary task or an archived automation leaves the dot inactive. With no
 * bots the result is false.
 */
const isAutomationBusy = ({ bots }: EngineValues): boolean =>
  bots.some(({ tasks }) =>
    tasks.some(({ automation, busy, archivedAt }) => automation && busy && !archivedAt),
  );

/** The account of the current model, in the form that `WeeklyUsageMeter` expects. */
function useActiveModel() {
  const { engine } = useWorkspace();
  // The choice made for the selected task wins, and the bot's choice is used only when the task
  // has none. If neither exists, `selection` is empty and the lookup below has no id to match.
  const selection = useStore(
    engine,
    (state) => state.selectedTask?.modelSelection ?? state.selectedBot?.modelSelection,
  );
  const instance = useStore(engine, (state) =>
    state.instances.find(({ instanceId }) => instanceId === selection?.instanceId),
  );
  // Also covers a selection whose instance is not in the list. The usage meter then gets null as
  // its active model.
  if (!instance) return null;
  // The optional fields become null instead of undefined, so the returned object has a definite
  // value for each key.
  const { instanceId, driverKind, displayName } = instance;
  return { instanceId, driverKind: driverKind ?? null, displayName: displayName ?? null };
}

interface ProfilePopoverProps {
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
  onDialog: (dialog: 'account' | 'changelog') => void;
}

/** The account menu with the signed-in user and the usage of the current model. */
export function ProfilePopover({ trigger, onClose, onDialog }: ProfilePopoverProps) {
  const { t } = useI18n();
  const panel = useRef<HTMLDivElement>(null);
  // The trigger is listed with the panel so that a click on it is left to the button's own
  // handlers. Otherwise this hook could close the menu and the button's toggle would open it again
  // at once.
  useOutsideClick(true, [panel, trigger], onClose);
  // A layout effect is needed for the cleanup: React runs it before the panel leaves the document,
  // while `document.activeElement` can still be inside. A passive effect could run after the
  // removal, when the browser has already dropped the focus.
  useLayoutEffect(() => {
    // The nodes are read once, so the cleanup works with the same two elements whatever the refs
    // hold by then.
    const [element, opener] = [panel.current, trigger.current];
    element?.querySelector<HTMLElement>('.menu__item')?.focus({ preventScroll: true });
    return () => {
      // If the user has already moved the focus elsewhere, for example by clicking another field,
      // it stays there.
      if (element?.contains(document.activeElement)) opener?.focus({ preventScroll: true });
    };
  }, [trigger]);
  const { engine, navigation, callbacks } = useWorkspace();
  // The header prints a hint about the mail address when `name` has no "@", so a session labelled
  // "Anna" gets the hint. For a local session it shows a shorter text in place of `place`.
  const { name, place, isLocal } = useSessionInfo();
  const active = useActiveModel();
  const isRunning = useStore(engine, isAutomationBusy);
  const open = callbacks.onOpenProfile;
  // Gives undefined when the workspace has no `onOpenProfile`. The profile, automations, team,
  // create-team, apps and skills entries then disappear together, while devices, phone, settings,
  // changelog and account remain.
  const openView = (id: string) => open && (() => open(id));
  const toDevices = () => navigation.openSettings('devices');

  const actions: ProfileAction[] = [
    { id: 'profile', label: t('Профиль'), Icon: UserRound, act: openView('profile') },
    { id: 'devices', label: t('Устройства'), Icon: MonitorSmartphone, act: toDevices },
    {
      id: 'phone',
      label: t('Подключить телефон'),
      Icon: QrCode,
      act: toDevices,
      end: <kbd>{t('QR')}</kbd>,
    },
    {
      id: 'settings',
      label: t('Настройки'),
      Icon: Settings,
      act: () => navigation.openSettings('general'),
      end: <kbd>{formatShortcut('⌘,')}</kbd>,
    },
    {
      id: 'automations',
      label: t('Автоматизации'),
      Icon: CalendarClock,
      act: openView('automations'),
      end: (
        <span
          className={isRunning ? 'profile-menu__dot is-active' : 'profile-menu__dot'}
          role="img"
          aria-label={isRunning ? t('Есть активные задачи') : t('Нет активных задач')}
        />
      ),
    },
    { id: 'team', label: t('Карта команды'), Icon: Network, act: openView('team') },
    {
      id: 'create-team',
      label: t('Создать команду'),
      Icon: UsersRound,
      act: openView('create-team'),
    },
    { id: 'apps', label: t('Опубликованные приложения'), Icon: AppWindow, act: openView('apps') },
    { id: 'skills', label: t('Навыки'), Icon: Sparkles, act: openView('skills') },
    { id: 'changelog', label: t('Что нового'), Icon: Newspaper, act: () => onDialog('changelog') },
    {
      id: 'account',
      label: t('Выйти или сменить аккаунт'),
      Icon: LogOut,
      act: () => onDialog('account'),
    },
  ];
  return (
    <div ref={panel} className="menu profile-menu" role="dialog" aria-label={t('Профиль и сессия')}>
      <header className="profile-menu__head">
        <strong>{name}</strong>
        <small>{isLocal ? t('Локальная сессия') : place}</small>
        {!name.includes('@') && <small>{t('Почта появится после входа в аккаунт')}</small>}
        <LanguageSwitcher compact />
        <div data-profile-weekly="">
          <WeeklyUsageMeter
            compact
            active={active}
            onOpenLimits={() => {
              onClose();
              navigation.openSettings('usage');
            }}
          />
        </div>
      </header>
      <div className="profile-menu__list">
        {actions.map(
          ({ id, label, Icon, act, end }) =>
            act && (
              <button
                key={id}
                type="button"
                className="menu__item"
                data-profile-action={id}
                data-open-changelog={id === 'changelog' ? '' : undefined}
                onClick={() => {
                  // Closing first only schedules the update. React removes the popover after this
                  // handler has finished, so `act` still runs.
                  onClose();
                  act();
                }}
              >
                <Icon aria-hidden="true" />
                <span className="menu__label">{label}</span>
                {end}
              </button>
            ),
        )}
      </div>
    </div>
  );
}
