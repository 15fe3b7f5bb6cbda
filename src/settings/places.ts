import {
  AppWindow,
  Bookmark,
  Bot,
  Cable,
  Compass,
  FolderOpen,
  Inbox,
  KeyRound,
  Library,
  type LucideIcon,
  Share2,
  Ticket,
  Users,
} from 'lucide-react';
import { emitPageEvent } from '../engine/pageEvents';
import { enterCode } from '../sharing/privateBots/enterCode';
import type { NavigationCallbacks } from '../shell/screens/navigationCallbacks';

/** No setting, but people look for it among the settings. */
export interface Place {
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
    | 'access';
  label: string;
  hint?: string;
  /** What else it is called, in both languages. */
  words: string;
  Icon: LucideIcon;
  open: (ways: NavigationCallbacks) => void;
}

export const PLACES: readonly Place[] = [
  {
    id: 'bookmarks',
    label: 'mv4.bookmarks',
    hint: 'Сохранённые ответы',
    words:
      'bookmarks saved answers messages favorites favourites starred закладки закладка сохраненные сообщения сохраненное избранное',
    Icon: Bookmark,
    open: ({ onOpenBookmarks }) => onOpenBookmarks(),
  },
  {
    id: 'files',
    label: 'mv4.files',
    hint: 'Всё, что боты сделали или получили',
    words:
      'files documents photos pictures images downloads attachments файлы документы фото картинки изображения загрузки вложения',
    Icon: FolderOpen,
    open: ({ onOpenTools }) => onOpenTools('files'),
  },
  {
    id: 'pages',
    label: 'Опубликованные приложения',
    hint: 'Страницы, которыми вы поделились',
    words:
      'shared pages links published sites apps общие страницы ссылки ссылка опубликованные сайты',
    Icon: AppWindow,
    open: ({ onOpenProfile }) => onOpenProfile('apps'),
  },
  {
    id: 'tools',
    label: 'Мои инструменты',
    hint: 'Сохранённые приложения и шаблоны',
    words: 'my tools library templates canvas drawings инструменты библиотека шаблоны холст',
    Icon: Library,
    open({ onShowChat }) {
      onShowChat();
      // They open beside it.
      setTimeout(() => emitPageEvent('tolva:canvas-library-seq78', {}));
    },
  },
  {
    id: 'inbox',
    label: 'mv4.inbox',
    hint: 'Что ждёт вас',
    words: 'inbox news approvals requests waiting входящие новости одобрения заявки ждет',
    Icon: Inbox,
    open: ({ onOpenInbox }) => onOpenInbox(),
  },
  {
    id: 'apps',
    label: 'Подключить приложения',
    words:
      'apps services integrations connections calendar mail приложения сервисы интеграции подключения календарь почта',
    Icon: Cable,
    open: ({ onOpenApps }) => onOpenApps(),
  },
  {
    id: 'access',
    label: 'Коды и доступы',
    hint: 'Кому вы дали своих ботов, расход и заявки',
    words: 'codes access lent коды доступ',
    Icon: KeyRound,
    open: () => emitPageEvent('tolva:open-access'),
  },
  {
    id: 'showcase',
    label: 'mv4.catalog',
    hint: 'mv4.catalog_sub',
    words: 'explore showcase marketplace витрина',
    Icon: Compass,
    open: () => emitPageEvent('tolva:r19', { view: 'explore' }),
  },
  {
    id: 'code',
    label: 'mv4.have_code',
    hint: 'mv4.have_code_sub',
    words: 'code invite invitation код приглашение',
    Icon: Ticket,
    open: enterCode,
  },
  {
    id: 'share',
    label: 'Поделиться ботом',
    words:
      'lend friend family colleague guest invite people access одолжить друг друзья семья коллега гость пригласить люди доступ',
    Icon: Share2,
    open: () => emitPageEvent('tolva:r19', { view: 'share' }),
  },
  {
    id: 'room',
    label: 'r20a.new_group',
    words:
      'room share friend family colleague invite people together комната поделиться друг друзья семья коллега пригласить люди вместе',
    Icon: Users,
    open: () => emitPageEvent('tolva:r20a', { view: 'new-group' }),
  },
  {
    id: 'bot',
    label: 'Настройки бота',
    hint: 'Название, роль и правила',
    words: 'rename name face avatar instructions переименовать имя лицо облик инструкции',
    Icon: Bot,
    open: () => emitPageEvent('tolva:open-bot-settings'),
  },
];
