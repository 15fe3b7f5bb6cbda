/*
 * Builds the phone menu of the chat head as plain data. An entry exists only if it has an action:
 * either a callback from the caller, or a press of a button that is on the page at that moment.
 * The list is therefore a snapshot and has to be built again to notice buttons that came or went.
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
import { clickSelector } from '../../tools/messages/menu/clickSelector';

export interface HeadEntry {
  key: string;
  /** The key of its text. */
  label: string;
  icon: LucideIcon;
  act: () => void;
}

/**
 * A missing optional callback removes its entry from the menu.
 */
interface HeadWays {
  onOpenAutomations: () => void;
  onOpenFiles?: () => void;
  onOpenProfile?: () => void;
  onArchive?: () => void;
}

/**
 * The comma makes this one selector that matches either form of the button.
 */
const contents = [
  '.w3b-header-seq69 .toc-button-seq69',
  '.w3b-header-seq69 [data-toc-button-seq69]',
].join(', ');

/** What the menu offers now, in two groups: the chat's tools, whose own buttons have no room on a
 * phone and are pressed from here, and ways to other screens. */
export function listHeadEntries(ways: HeadWays): [HeadEntry[], HeadEntry[]] {
  // Returns a list of one or none, so that spreading it below leaves no gap for an entry without
  // an action.
  const entry = (key: string, label: string, icon: LucideIcon, act?: () => void): HeadEntry[] =>
    act ? [{ key, label, icon, act }] : [];
  // The page is checked when the menu is built, but the button is looked up again on the press, so
  // no reference to an old element is kept.
  const press = (selector: string) =>
    document.querySelector(selector) ? () => void clickSelector(selector) : undefined;
  // Needs no button on the page: if the click does not succeed, the page event asks for the search
  // instead.
  const find = () => {
    if (clickSelector('[data-chat-find590-open]')) return;
    emitPageEvent('tolva:find-conversation');
  };
  return [
    [
      ...entry('activity', 'mv4.activity', Activity, press('[data-chat-activity579]')),
      ...entry('bookmarks', 'mv4.bookmarks', Bookmark, press('.bookmarks-chip-seq69')),
      ...entry('find', 'mv4.find', Search, find),
      ...entry('share', 'mv4.share', Share, press('[data-r19g-header-share]')),
      ...entry('files', 'mv4.files', Folder, ways.onOpenFiles),
      ...entry('toc', 'mv4.toc', ListChecks, press(contents)),
      ...entry('memory', 'mv4.memory', Brain, press('[data-memory-pill-seq69]')),
    ],
    [
      ...entry('profile', 'mv4.profile_models', UserRound, ways.onOpenProfile),
      ...entry('automations', 'Автоматизации', CalendarClock, ways.onOpenAutomations),
      ...entry('archive', 'mv4.archive', Archive, ways.onArchive),
      ...entry('more', 'mv4.more', Ellipsis, press('.conversation-menu-trigger-463')),
    ],
  ];
}
