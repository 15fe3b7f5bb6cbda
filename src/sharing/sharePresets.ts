import type { HistoryScope } from './shareSettings';

/**
 * A type of guests, such as the family or clients. Selecting one sets most other fields of the
 * share sheet.
 */
export interface SharePreset {
  id: 'family_full' | 'team_office' | 'client_scoped' | 'public_sealed';
  title: string;
  /** The short name that invites show. */
  badge: string;
  body: string;
  hint?: string;
  history: HistoryScope;
  /** In whole dollars. Undefined means no limit. */
  capAmount?: number;
  capPeriod: 'monthly' | 'total';
  /** Undefined means no end date. */
  days?: number;
  people: number;
  ownerBridge: boolean;
  sharedFiles: boolean;
  /** Where the guests' bot runs. */
  harness: 'owner_bridge' | 'owner_vps' | 'cloud_2a';
}

/** All types of guests that engines know, the most trusted ones first. */
export const sharePresets: readonly SharePreset[] = [
  {
    id: 'family_full',
    title: 'Семья',
    badge: 'Семья',
    body: 'Всё открыто, как дома; одна кнопка «Пауза».',
    history: 'full_history',
    capPeriod: 'monthly',
    people: 5,
    ownerBridge: true,
    sharedFiles: true,
    harness: 'owner_bridge',
  },
  {
    id: 'team_office',
    title: 'Мини-офис',
    badge: 'Офис',
    body: 'Общие рабочие боты и компьютер офиса, отдельные лимиты, без личных паролей.',
    history: 'profile_only',
    capAmount: 20,
    capPeriod: 'monthly',
    people: 5,
    ownerBridge: false,
    sharedFiles: true,
    harness: 'owner_vps',
  },
  {
    id: 'client_scoped',
    title: 'Клиент / Подрядчик',
    badge: 'Клиент',
    body: 'Один бот, лимит и срок; доступ к компьютеру по умолчанию выключен.',
    history: 'fresh_only',
    capAmount: 10,
    capPeriod: 'total',
    days: 30,
    people: 1,
    ownerBridge: false,
    sharedFiles: false,
    harness: 'cloud_2a',
  },
  {
    id: 'public_sealed',
    title: 'Публичная аренда',
    badge: 'Аренда',
    body: 'Закрытый бот (только чат · ваш Mac он не использует); ваши файлы и инструкции скрыты.',
    hint: 'Секреты, формулы и прайсы прикладывайте файлами или инструментами, а не текстом в инструкции — тогда модель не видит их целиком.',
    history: 'fresh_only',
    capAmount: 15,
    capPeriod: 'total',
    days: 30,
    people: 20,
    ownerBridge: false,
    sharedFiles: false,
    harness: 'cloud_2a',
  },
];

/** Returns undefined for a type that is no longer offered. Old invites can still contain it. */
export const presetById = (tier: unknown): SharePreset | undefined =>
  sharePresets.find(({ id }) => id === tier);

type NamedScopes = Record<Exclude<HistoryScope, 'recent_50'>, string>;

export const historyScopeLabels: NamedScopes = {
  full_history: 'Вся история',
  profile_only: 'Только профиль',
  fresh_only: 'Чистый старт',
};
export const telegramHistoryScopeLabels: NamedScopes = {
  full_history: 'Вся история Telegram и профиль',
  profile_only: 'Только ваш профиль (без старых чатов)',
  fresh_only: 'Чистый старт',
};

/** In days. 0 means no end date. */
export const SHARE_TERM_CHOICES = [7, 30, 90, 0] as const;
export const SHARE_PEOPLE_CHOICES = [1, 5, 20] as const;

/** What guests' bots can do on the owner's computer. */
export interface ComputerScopeChoice {
  files: { on: boolean; mode: 'read_only' | 'read_write'; folders: string[] };
  browser: { on: boolean; mode: 'browse' | 'act' };
  apps: { on: boolean; allowed: string[] };
  /** The AI subscriptions that are signed in on that computer. */
  localAi: { on: boolean };
  approval: 'ask' | 'trusted';
}

export const defaultGuestScopes = (hasLocalAi: boolean): ComputerScopeChoice => ({
  files: { on: true, mode: 'read_only', folders: [] },
  browser: { on: true, mode: 'browse' },
  apps: { on: false, allowed: [] },
  localAi: { on: hasLocalAi },
  approval: 'ask',
});
