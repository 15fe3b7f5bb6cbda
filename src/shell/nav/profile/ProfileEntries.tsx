/*
 * Builds the menu items that lead to the views of the profile. The bookmarks have a callback of
 * their own, while the other items pass their `view` to `onOpenProfile`. Both kinds go through
 * `entry`, which gives them the same markup and the same order of steps on a click.
 */
import {
  AppWindow,
  Bookmark,
  CalendarClock,
  type LucideIcon,
  Network,
  Sparkles,
  UsersRound,
} from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { MenuEntry } from '../../kit/MenuPanel';
import { useWorkspace } from '../../screens/useWorkspace';

interface ProfileView {
  /**
   * Also the React key, so it must be unique and differ from 'bookmarks'.
   */
  view: string;
  /**
   * A translation key, because the array is built once on import and `t` exists only during a
   * render.
   */
  label: string;
  Icon: LucideIcon;
}

const views: ProfileView[] = [
  { view: 'automations', label: 'Автоматизации', Icon: CalendarClock },
  { view: 'team', label: 'Карта команды', Icon: Network },
  { view: 'create-team', label: 'Создать команду', Icon: UsersRound },
  { view: 'apps', label: 'Опубликованные приложения', Icon: AppWindow },
  { view: 'skills', label: 'Навыки', Icon: Sparkles },
];

/**
 * Menu entries for the saved answers, the automations, the team, the published apps and the
 * skills.
 */
export function ProfileEntries({ onBeforeOpen }: { onBeforeOpen?: () => void }) {
  const { t } = useI18n();
  const { onOpenBookmarks, onOpenProfile } = useWorkspace().callbacks;
  const entry = (view: string, label: string, Icon: LucideIcon, open: () => void) => (
    <MenuEntry
      key={view}
      icon={<Icon aria-hidden="true" />}
      label={t(label)}
      dataAttributes={{ 'data-profile-view': view }}
      onClick={() => {
        onBeforeOpen?.();
        open();
      }}
    />
  );
  return (
    <>
      {entry('bookmarks', 'mv4.bookmarks', Bookmark, onOpenBookmarks)}
      {views.map(({ view, label, Icon }) => entry(view, label, Icon, () => onOpenProfile(view)))}
    </>
  );
}
