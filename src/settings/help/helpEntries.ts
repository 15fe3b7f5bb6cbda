import {
  Bug,
  Info,
  Keyboard,
  LifeBuoy,
  type LucideIcon,
  MessageSquare,
  Newspaper,
} from 'lucide-react';
import type { ComponentType } from 'react';
import { AboutDialog } from './AboutDialog';
import { ChangelogModal } from './ChangelogModal';
import { FeedbackDialog } from './FeedbackDialog';
import { HelpCentre } from './HelpCentre';
import { openBugReport } from './reports';
import { ShortcutsDialog } from './ShortcutsDialog';

type HelpDialog = ComponentType<{ onClose: () => void }>;

interface HelpEntry {
  id: string;
  label: string;
  Icon: LucideIcon;
  keys?: string;
  /**
   * What a click opens: a dialog of the help menu, or with `ask` a dialog that other parts of the
   * page can open too.
   */
  opens: { Dialog: HelpDialog } | { ask: () => void };
}

/** The entries of the help menu, in display order. */
export const helpEntries: HelpEntry[] = [
  { id: 'centre', label: 'Центр помощи', Icon: LifeBuoy, opens: { Dialog: HelpCentre } },
  { id: 'changelog', label: 'Что нового', Icon: Newspaper, opens: { Dialog: ChangelogModal } },
  {
    id: 'shortcuts',
    label: 'Сочетания клавиш',
    Icon: Keyboard,
    keys: '⌘/',
    opens: { Dialog: ShortcutsDialog },
  },
  {
    id: 'feedback',
    label: 'Отправить отзыв',
    Icon: MessageSquare,
    opens: { Dialog: FeedbackDialog },
  },
  { id: 'report', label: 'Сообщить об ошибке', Icon: Bug, opens: { ask: openBugReport } },
  { id: 'about', label: 'О Tolva', Icon: Info, opens: { Dialog: AboutDialog } },
];
