import {
  Brain,
  CircleQuestionMark,
  Ellipsis,
  type LucideIcon,
  Newspaper,
  Settings,
  SlidersHorizontal,
  UserRound,
} from 'lucide-react';
import {
  type KeyboardEvent,
  type ReactNode,
  Suspense,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import type { NavigationMode } from '../../root/preferences';
import { hasThreadViews, slots } from './slots';
import { useCloseMenu } from './useCloseMenu';
import './SidebarMenu.css';

interface SidebarMenuProps {
  engine: EngineState;
  mode: NavigationMode;
  onModeChange: (mode: NavigationMode) => void;
  onOpenSettings: (tab?: string) => void;
  onOpenProfile?: (view: string) => void;
  onOpenUpdates?: () => void;
  onOpenMemory?: () => void;
  updateAvailable: boolean;
  updateSeverity?: string;
}

interface Entry {
  name: string;
  label: string;
  icon: LucideIcon;
  /** The keys that do the same, or the state of a choice. */
  hint?: string;
  isChecked?: boolean;
  hasUpdate?: boolean;
  run: () => void;
}

function moveFocus(event: KeyboardEvent<HTMLDivElement>): void {
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('button')];
  const at = entries.indexOf(document.activeElement as HTMLElement);
  const next = {
    ArrowDown: (at + 1) % entries.length,
    ArrowUp: (at <= 0 ? entries.length : at) - 1,
    Home: 0,
    End: entries.length - 1,
  }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  entries[next]?.focus();
}

function MenuList({ entries, updateDot }: { entries: Entry[]; updateDot: ReactNode }) {
  const { t } = useI18n();
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => list.current?.querySelector('button')?.focus(), []);
  return (
    <div
      ref={list}
      className="r18-sb__menu"
      role="menu"
      aria-label={t('mv4.more')}
      data-r18-sb-menu=""
      tabIndex={-1}
      onKeyDown={moveFocus}
    >
      {entries.map(({ name, label, icon: Icon, hint, isChecked, hasUpdate, run }) => (
        <button
          key={name}
          type="button"
          {...(isChecked === undefined
            ? { role: 'menuitem' }
            : { role: 'menuitemcheckbox', 'aria-checked': isChecked })}
          tabIndex={-1}
          {...{ [`data-r18-sb-${name}`]: '' }}
          onClick={run}
        >
          <Icon aria-hidden="true" />
          <span>{label}</span>
          {hasUpdate && updateDot}
          {hint && <kbd>{hint}</kbd>}
        </button>
      ))}
    </div>
  );
}

/** Everything of the sidebar that is not used every minute. */
export function SidebarMenu({
  engine,
  mode,
  onModeChange,
  onOpenSettings,
  onOpenProfile,
  onOpenUpdates,
  onOpenMemory,
  updateAvailable,
  updateSeverity,
}: SidebarMenuProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const wrap = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  const helpHost = useRef<HTMLSpanElement>(null);
  const close = () => {
    // A window that opens next gives the focus back to where it is now.
    if (wrap.current?.contains(document.activeElement)) trigger.current?.focus();
    setIsOpen(false);
  };
  useCloseMenu(isOpen, wrap, close);

  const isAdvanced = mode === 'advanced';
  const isCritical = updateSeverity !== 'routine';
  const updateDot = updateAvailable && (
    <span
      className={isCritical ? 'r18-sb__updot is-critical' : 'r18-sb__updot'}
      role="img"
      aria-label={t('Есть обновление')}
    />
  );
  const entry = (
    name: string,
    label: string,
    icon: LucideIcon,
    act: (() => void) | undefined | false | null,
    more: Partial<Entry> = {},
  ): Entry[] => {
    const run = () => {
      close();
      if (act) act();
    };
    return act ? [{ name, label, icon, run, ...more }] : [];
  };
  const entries = [
    ...entry('updates', t('Обновления'), Newspaper, onOpenUpdates, { hasUpdate: true }),
    ...entry('memory', t('mv4.memory_row'), Brain, onOpenMemory),
    ...entry('profile', t('Профиль'), UserRound, onOpenProfile && (() => onOpenProfile('profile'))),
    ...entry(
      'advanced',
      t('Продвинутый режим'),
      SlidersHorizontal,
      hasThreadViews() && (() => onModeChange(isAdvanced ? 'simple' : 'advanced')),
      { isChecked: isAdvanced, hint: isAdvanced ? t('Вкл.') : t('Выкл.') },
    ),
    ...entry(
      'help',
      t('Помощь и горячие клавиши'),
      CircleQuestionMark,
      slots.HelpMenu &&
        (() => helpHost.current?.querySelector<HTMLElement>('.help-trigger')?.click()),
      { hint: '⌘/' },
    ),
    ...entry('settings', t('Настройки'), Settings, () => onOpenSettings('general'), { hint: '⌘,' }),
  ];

  return (
    <>
      {slots.HelpMenu && (
        <span ref={helpHost} className="r18-sb__helphost">
          <Suspense fallback={null}>
            <slots.HelpMenu engine={engine} />
          </Suspense>
        </span>
      )}
      <div ref={wrap} className="r18-sb__morewrap">
        <button
          ref={trigger}
          type="button"
          className="r18-sb__icon"
          data-r18-sb-more=""
          aria-label={t('mv4.more')}
          title={t('mv4.more')}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <Ellipsis aria-hidden="true" />
          {updateDot}
        </button>
        {isOpen && <MenuList entries={entries} updateDot={updateDot} />}
      </div>
    </>
  );
}
