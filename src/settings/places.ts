import { tell } from '../engine/pageEvents';
import { enterCode } from '../sharing/privateBots/enterCode';

/** No setting, but people look for it among the settings. */
export interface Place {
  id: 'showcase' | 'code' | 'share' | 'room' | 'bot';
  label: string;
  hint?: string;
  /** What else it is called, in both languages. */
  words: string;
  open: () => void;
}

export const PLACES: readonly Place[] = [
  {
    id: 'showcase',
    label: 'mv4.catalog',
    hint: 'mv4.catalog_sub',
    words: 'explore showcase marketplace витрина',
    open: () => tell('tolva:r19', { view: 'explore' }),
  },
  {
    id: 'code',
    label: 'mv4.have_code',
    hint: 'mv4.have_code_sub',
    words: 'code invite invitation код приглашение',
    open: enterCode,
  },
  {
    id: 'share',
    label: 'Поделиться ботом',
    words:
      'lend friend family colleague guest invite people access одолжить друг друзья семья коллега гость пригласить люди доступ',
    open: () => tell('tolva:r19', { view: 'share' }),
  },
  {
    id: 'room',
    label: 'r20a.new_group',
    words:
      'room share friend family colleague invite people together комната поделиться друг друзья семья коллега пригласить люди вместе',
    open: () => tell('tolva:r20a', { view: 'new-group' }),
  },
  {
    id: 'bot',
    label: 'Настройки бота',
    hint: 'Название, роль и правила',
    words: 'rename name face avatar instructions переименовать имя лицо облик инструкции',
    open: () => tell('tolva:open-bot-settings'),
  },
];
