/*
 * Defines the sections of the connector catalogue, with Russian and English headings, and decides
 * in which section an entry appears. The position in the array is the display order, and only the
 * first section starts open. For placement the entry's id is checked first and its own `group` is
 * used only when the id is not in the exception list. That comparison is exact and case-sensitive,
 * so the listed ids must match the entry ids letter for letter.
 */
import type {
  ConnectorGroup,
  ConnectorGroupId,
  ConnectorSpec,
} from '../../engine/connectors/types';

/** The groups of the catalogue in display order. */
export const CONNECTOR_GROUPS: readonly ConnectorGroup[] = [
  {
    id: 'core',
    title: 'Основные',
    subtitle: 'Популярные сервисы: вход через OAuth или ключ из Vault',
    titleEn: 'Essentials',
    subtitleEn: 'Popular services: OAuth sign-in or a key from the Vault',
    defaultOpen: true,
  },
  {
    id: 'aggregators',
    title: 'Мультиконнекторы и агрегаторы',
    subtitle:
      'Один вход — сотни сервисов через ваш аккаунт: Treg, Zapier, IFTTT, Make, n8n и агрегаторы каталога',
    titleEn: 'Multi-Connectors / Aggregators',
    subtitleEn:
      'One sign-in, hundreds of services via your account: Treg, Zapier, IFTTT, Make, n8n and catalog aggregators',
    defaultOpen: false,
  },
  {
    id: 'finance',
    title: 'Финансы и платежи',
    subtitle: 'Банки, платежи и подписки — вход через OAuth, права указаны на каждой карточке',
    titleEn: 'Finance & payments',
    subtitleEn:
      'Banking, payments and subscriptions — OAuth sign-in, permissions shown on each card',
    defaultOpen: false,
  },
  {
    id: 'dcr_bonus',
    title: 'Инфраструктура и разработка',
    subtitle: 'Облако, базы данных, мониторинг, деплой и локальные инструменты',
    titleEn: 'Infrastructure & development',
    subtitleEn: 'Cloud, databases, monitoring, deploys and local tools',
    defaultOpen: false,
  },
  {
    id: 'mint_readonly',
    title: 'Шаблоны только для чтения',
    subtitle: 'Безопасное чтение API (только GET) с ключом из Vault',
    titleEn: 'Read-only templates',
    subtitleEn: 'Safe API reads (GET only) with a key from the Vault',
    defaultOpen: false,
  },
  {
    id: 'oauth_app_wave15',
    title: 'OAuth-приложения компании',
    subtitle:
      'Google Workspace, Slack, HubSpot, Microsoft 365 — через ваше OAuth-приложение, только чтение',
    titleEn: 'Company OAuth apps',
    subtitleEn:
      'Google Workspace, Slack, HubSpot, Microsoft 365 — through your own OAuth app, read-only',
    defaultOpen: false,
  },
];

/**
 * These two aggregators belong to another group in the data, because their `group` describes how
 * the user signs in.
 */
const aggregatorsInOtherGroups = ['make', 'n8n-readonly'];

/** Returns the group in which the catalogue shows the entry. */
export const effectiveConnectorGroup = ({
  id,
  group,
}: Pick<ConnectorSpec, 'id' | 'group'>): ConnectorGroupId =>
  aggregatorsInOtherGroups.includes(id) ? 'aggregators' : group;

/**
 * Goes through `effectiveConnectorGroup` because comparing `spec.group` directly would miss the
 * exceptions. For example, 'n8n-readonly' has the group 'mint_readonly' in its entry, but the id
 * is in the exception list, so the result is true. An entry whose own group is 'aggregators' gives
 * true as well, while 'wise-readonly' keeps 'mint_readonly' and gives false.
 */
export const isAggregatorConnector = (spec: Pick<ConnectorSpec, 'id' | 'group'>): boolean =>
  effectiveConnectorGroup(spec) === 'aggregators';
