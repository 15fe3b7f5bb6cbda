/*
 * Holds a fixed table of destinations, each with its text, extra search words, an icon and a
 * function that goes there. A caller picks an entry and calls its open with the navigation
 * callbacks, so the table itself needs no access to the app's state. Entries reach their screen
 * through a callback, a page event or an imported function. Two of them, 'tools' and 'backup',
 * take two steps whose order matters.
 */
import {
  AppWindow,
  Archive,
  Bookmark,
  Bot,
  Cable,
  Compass,
  FolderOpen,
  Inbox,
  KeyRound,
  Library,
  type LucideIcon,
  Send,
  Share2,
  Ticket,
  Users,
} from 'lucide-react';
import { emitPageEvent } from '../engine/pageEvents';
import { openCodeDialog } from '../sharing/privateBots/openCodeDialog';
import { scrollToSection } from '../shell/kit/scrollToSection';
import { lazyFunctions } from '../shell/screens/lazyFunctions';
import type { NavigationCallbacks } from '../shell/screens/navigationCallbacks';
import { BACKUP_SECTION_ID } from './backup/BackupSettings';

/** A screen outside the settings that the settings search also finds. */
export interface Place {
  /**
   * The closed union turns a misspelt id into a type error, so a new place needs its id added here
   * as well as an entry in PLACES. Each id occurs once in the table, which the type does not
   * enforce.
   */
  id:
    | 'showcase'
    | 'code'
    | 'share'
    | 'room'
    | 'bot'
    | 'bookmarks'
    | 'files'
    | 'pages'
    | 'tools'
    | 'inbox'
    | 'apps'
    | 'access'
    | 'telegram'
    | 'backup';
  /**
   * Holds either a dotted key such as 'mv4.bookmarks' or the Russian text itself, so whatever
   * shows it has to cope with both forms. The same goes for the hint.
   */
  label: string;
  /**
   * Some entries, such as 'apps' and 'share', have no hint, so a reader must handle undefined.
   */
  hint?: string;
  /** Search keywords in both languages. */
  keywords: string;
  /**
   * The component itself, not a rendered element, so the place that draws it chooses its size and
   * other props.
   */
  Icon: LucideIcon;
  /**
   * Gets the callbacks at the moment of opening, and each entry takes just the ones it needs. It
   * reports nothing back to the caller.
   */
  open: (callbacks: NavigationCallbacks) => void;
}

/**
 * The readonly type stops callers from sorting or filling this shared array in place; they have to
 * work on a copy.
 */
export const PLACES: readonly Place[] = [
  {
    id: 'bookmarks',
    label: 'mv4.bookmarks',
    hint: 'Сохранённые ответы',
    keywords:
      'bookmarks saved answers messages favorites favourites starred закладки закладка сохраненные сообщения сохраненное избранное',
    Icon: Bookmark,
    open: ({ onOpenBookmarks }) => onOpenBookmarks(),
  },
  {
    id: 'files',
    label: 'mv4.files',
    hint: 'Всё, что боты сделали или получили',
    keywords:
      'files documents photos pictures images downloads attachments файлы документы фото картинки изображения загрузки вложения',
    Icon: FolderOpen,
    open: ({ onOpenTools }) => onOpenTools('files'),
  },
  {
    id: 'pages',
    label: 'Опубликованные приложения',
    hint: 'Страницы, которыми вы поделились',
    keywords:
      'shared pages links published sites apps общие страницы ссылки ссылка опубликованные сайты',
    Icon: AppWindow,
    // The id and the view name differ here: the place 'pages' opens the profile view 'apps', while
    // the place with the id 'apps' calls onOpenApps instead.
    open: ({ onOpenProfile }) => onOpenProfile('apps'),
  },
  {
    id: 'tools',
    label: 'Мои инструменты',
    hint: 'Сохранённые приложения и шаблоны',
    keywords: 'my tools library templates canvas drawings инструменты библиотека шаблоны холст',
    Icon: Library,
    open({ onShowChat }) {
      // The chat is requested first. The timer has no delay, so the event goes out in a later
      // task, once the code that called open has finished.
      onShowChat();
      // Waits for the chat, because the library opens beside it.
      setTimeout(() => emitPageEvent('tolva:canvas-library-seq78', {}));
    },
  },
  {
    id: 'inbox',
    label: 'mv4.inbox',
    hint: 'Что ждёт вас',
    keywords: 'inbox news approvals requests waiting входящие новости одобрения заявки ждет',
    Icon: Inbox,
    open: ({ onOpenInbox }) => onOpenInbox(),
  },
  {
    id: 'apps',
    label: 'Подключить приложения',
    keywords:
      'apps services integrations connections calendar mail приложения сервисы интеграции подключения календарь почта',
    Icon: Cable,
    open: ({ onOpenApps }) => onOpenApps(),
  },
  {
    id: 'access',
    label: 'Коды и доступы',
    hint: 'Кому вы дали своих ботов, расход и заявки',
    keywords: 'codes access lent коды доступ',
    Icon: KeyRound,
    open: () => emitPageEvent('tolva:open-access'),
  },
  {
    id: 'showcase',
    label: 'mv4.catalog',
    hint: 'mv4.catalog_sub',
    keywords: 'explore showcase marketplace витрина',
    Icon: Compass,
    // The 'share' entry emits this same event, and only the view value tells the two apart.
    // Changing the event name here means changing it there too.
    open: () => emitPageEvent('tolva:r19', { view: 'explore' }),
  },
  {
    id: 'code',
    label: 'mv4.have_code',
    hint: 'mv4.have_code_sub',
    keywords: 'code invite invitation код приглашение',
    Icon: Ticket,
    open: openCodeDialog,
  },
  {
    id: 'share',
    label: 'Поделиться ботом',
    keywords:
      'lend friend family colleague guest invite people access одолжить друг друзья семья коллега гость пригласить люди доступ',
    Icon: Share2,
    open: () => emitPageEvent('tolva:r19', { view: 'share' }),
  },
  {
    id: 'room',
    label: 'r20a.new_group',
    keywords:
      'room share friend family colleague invite people together комната поделиться друг друзья семья коллега пригласить люди вместе',
    Icon: Users,
    open: () => emitPageEvent('tolva:r20a', { view: 'new-group' }),
  },
  {
    id: 'bot',
    label: 'Настройки бота',
    hint: 'Название, роль и правила',
    keywords: 'rename name face avatar instructions переименовать имя лицо облик инструкции',
    Icon: Bot,
    open: () => emitPageEvent('tolva:open-bot-settings'),
  },
  {
    id: 'telegram',
    label: 'Telegram ⇄ этот компьютер',
    keywords: 'telegram телеграм messenger мессенджер',
    Icon: Send,
    // The arrow function reads telegramBridge when the place is opened, not while this module
    // loads.
    open: () => lazyFunctions.telegramBridge.openTelegramBridgeSettings(),
  },
  {
    id: 'backup',
    label: 'Резервная копия',
    hint: 'Полная резервная копия Tolva',
    keywords: 'backup export restore copy бэкап экспорт восстановить копия',
    Icon: Archive,
    open({ onOpenSettings }) {
      // The settings have to be requested before the scroll, because the section with this id
      // belongs to the backup settings.
      onOpenSettings('import');
      scrollToSection(BACKUP_SECTION_ID);
    },
  },
];
