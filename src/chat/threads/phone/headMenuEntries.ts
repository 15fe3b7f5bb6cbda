/*
 * Decides which entries the chat head's menu has on a phone and what each one does. Entries for
 * the chat's tools depend on buttons found in the document during the call; the others depend on
 * the callbacks passed in. Call it again whenever the menu opens, since the result does not follow
 * later changes of the page.
 */
import {
  Activity,
  Archive,
  Bookmark,
  Brain,
  CalendarClock,
  Ellipsis,
  Folder,
  ListChecks,
  type LucideIcon,
  Search,
  Share,
  UserRound,
} from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { clickSelector } from '../../tools/messages/clickSelector';

export interface HeadMenuEntry {
  key: string;
  /** The translation key of the label. */
  label: string;
  icon: LucideIcon;
  act: () => void;
}

/**
 * The optional callbacks may be left out, while onArchiveChat must be passed even when it is
 * undefined. In both cases an undefined value hides the entry.
 */
interface HeadMenuCallbacks {
  onOpenAutomations: () => void;
  onOpenFiles?: () => void;
  onOpenProfile?: () => void;
  onArchiveChat: (() => void) | undefined;
  onArchive: () => void;
}

/**
 * Either selector is enough for the entry to appear.
 */
const tableOfContentsSelector = [
  '.w3b-header-seq69 .toc-button-seq69',
  '.w3b-header-seq69 [data-toc-button-seq69]',
].join(', ');

/**
 * Returns the menu entries in two groups. The first group clicks the chat's own buttons, which
 * are hidden on phones. The second one opens other screens.
 */
export function listHeadMenuEntries(
  callbacks: HeadMenuCallbacks,
): [HeadMenuEntry[], HeadMenuEntry[]] {
  // Wraps the entry in a list so that the groups can spread it; without an action the list is
  // empty and the entry vanishes.
  const entry = (
    key: string,
    label: string,
    icon: LucideIcon,
    act?: () => void,
  ): HeadMenuEntry[] => (act ? [{ key, label, icon, act }] : []);
  // Returns undefined if no element matches now, which makes entry drop the item.
  const clickButton = (selector: string) =>
    document.querySelector(selector) ? () => void clickSelector(selector) : undefined;
  // The event is sent only if clickSelector reports no click, so the search is not opened twice.
  const find = () => {
    if (clickSelector('[data-chat-find590-open]')) return;
    emitPageEvent('tolva:find-conversation');
  };
  // If the page has none of these buttons and the optional callbacks are undefined, the first
  // group holds only "find" and the second only "automations" and "archive".
  return [
    [
      ...entry('activity', 'mv4.activity', Activity, clickButton('[data-chat-activity579]')),
      ...entry('bookmarks', 'mv4.bookmarks', Bookmark, clickButton('.bookmarks-chip-seq69')),
      ...entry('find', 'mv4.find', Search, find),
      ...entry('share', 'mv4.share', Share, clickButton('[data-r19g-header-share]')),
      ...entry('files', 'mv4.files', Folder, callbacks.onOpenFiles),
      ...entry('toc', 'mv4.toc', ListChecks, clickButton(tableOfContentsSelector)),
      ...entry('memory', 'mv4.memory', Brain, clickButton('[data-memory-pill-seq69]')),
    ],
    [
      ...entry('profile', 'mv4.profile_models', UserRound, callbacks.onOpenProfile),
      ...entry('automations', 'Автоматизации', CalendarClock, callbacks.onOpenAutomations),
      ...entry('archive-chat', 'Убрать чат в архив', Archive, callbacks.onArchiveChat),
      ...entry('archive', 'mv4.archive', Archive, callbacks.onArchive),
      ...entry('more', 'mv4.more', Ellipsis, clickButton('.conversation-menu-trigger-463')),
    ],
  ];
}
