/*
 * Fills the sidebar's popup menu with entries for updates, memory, the profile, the view mode, the
 * session, help and settings. The entries are built by one local helper, which leaves out those
 * without an action. Their actions lead to the workspace callbacks, to the navigation store or,
 * for help, back to the parent that hosts the help screen. Closing is left to MenuPanel, which
 * receives the trigger and onClose.
 */
import {
  Brain,
  CircleQuestionMark,
  type LucideIcon,
  MonitorSmartphone,
  Newspaper,
  Settings,
  SlidersHorizontal,
  UserRound,
} from 'lucide-react';
import type { ReactNode, RefObject } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatShortcut } from '../../device/formatShortcut';
import { MenuEntry, MenuPanel, MenuSeparator } from '../../kit/MenuPanel';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { ProfileEntries } from '../profile/ProfileEntries';

interface SidebarMenuEntriesProps {
  trigger: RefObject<HTMLButtonElement | null>;
  updateDot: ReactNode;
  /**
   * Sets a state in the parent, since this component is gone once the menu has closed.
   */
  onHelp: () => void;
  onClose: () => void;
}

export function SidebarMenuEntries({
  trigger,
  updateDot,
  onHelp,
  onClose,
}: SidebarMenuEntriesProps) {
  const { t } = useI18n();
  const { engine, navigation, callbacks } = useWorkspace();
  // Only a session of the kind 'session' counts as signed in. A missing session or another kind
  // hides the entry for sign-in and devices.
  const isSignedIn = useStore(engine, (state) => state.session?.kind === 'session');
  const mode = useStore(navigation, (state) => state.navigationMode);
  const { onModeChange, onOpenSettings, onOpenUpdates, onOpenMemory } = callbacks;
  const isAdvanced = mode === 'advanced';
  // Builds one entry, or returns the falsy act itself, which React renders as nothing. So an
  // undefined onOpenUpdates simply drops its row. The name becomes a data attribute: 'help' gives
  // data-r18-sb-help. The action is called without arguments, so nothing that MenuEntry passes to
  // onClick reaches the callback.
  const entry = (
    name: string,
    label: string,
    Icon: LucideIcon,
    act: (() => void) | undefined | false | null,
    more: { end?: ReactNode; isChecked?: boolean } = {},
  ) =>
    act && (
      <MenuEntry
        icon={<Icon aria-hidden="true" />}
        label={label}
        dataAttributes={{ [`data-r18-sb-${name}`]: '' }}
        onClick={() => act()}
        {...more}
      />
    );

  return (
    <MenuPanel
      className="r18-sb__menu"
      label={t('mv4.more')}
      dataAttributes={{ 'data-r18-sb-menu': '' }}
      trigger={trigger}
      onClose={onClose}
    >
      {entry('updates', t('Обновления'), Newspaper, onOpenUpdates, { end: updateDot })}
      {entry('memory', t('mv4.memory_row'), Brain, onOpenMemory)}
      {entry('profile', t('Профиль'), UserRound, () => navigation.openProfile('profile'))}
      <ProfileEntries />
      <MenuSeparator />
      {entry(
        'advanced',
        t('Продвинутый режим'),
        SlidersHorizontal,
        () => onModeChange(isAdvanced ? 'simple' : 'advanced'),
        { isChecked: isAdvanced, end: <kbd>{isAdvanced ? t('Вкл.') : t('Выкл.')}</kbd> },
      )}
      {isSignedIn &&
        entry('session', t('Вход и устройства'), MonitorSmartphone, () =>
          navigation.open('session'),
        )}
      {entry('help', t('Помощь и горячие клавиши'), CircleQuestionMark, onHelp, {
        end: <kbd>{formatShortcut('⌘/')}</kbd>,
      })}
      {entry('settings', t('Настройки'), Settings, () => onOpenSettings('general'), {
        end: <kbd>{formatShortcut('⌘,')}</kbd>,
      })}
    </MenuPanel>
  );
}
