/*
 * Lists widely used hosted services as plain data, with each entry written out in full and no
 * shared objects spread in. Control never runs through here: the array is built once at import,
 * and its readers take the fields as they stand. Two ways of signing in occur, OAuth for most
 * entries and a user-supplied key for Google Maps and GitHub, and the chosen authMode decides
 * whether a key block is present. Some entries also offer a choice of region. The texts are in
 * Russian alone, without an en block.
 */
import type { ConnectorEntry } from './ConnectorEntry';

/**
 * An entry with authMode 'api_key_vault' needs its key block, which says which header carries the
 * key and what goes before it. The GitHub prefix ends in a space, so joined to a key abc it gives
 * "Bearer abc"; without the space the header would be malformed. The vaultLabelHint is a label, so
 * no key belongs in this array. Where regions exist, defaultRegion must match one of their ids,
 * and the top-level url repeats that region's url: Intercom's 'us' gives the same address in both
 * places, while 'eu' gives another. Change both copies together.
 */
export const commonServices: ConnectorEntry[] = [
  {
    id: 'notion',
    name: 'Notion',
    group: 'core',
    category: 'Продуктивность и знания',
    icon: 'FileText',
    authMode: 'oauth_dcr',
    url: 'https://mcp.notion.com/mcp',
    notice:
      'Начните с ограниченного набора страниц и операций чтения и поиска. Правка и удаление страниц — только с вашим подтверждением.',
  },
  {
    id: 'linear',
    name: 'Linear',
    group: 'core',
    category: 'Задачи и проекты',
    icon: 'CheckSquare',
    authMode: 'oauth_dcr',
    url: 'https://mcp.linear.app/mcp',
    notice:
      'Читает проекты, команды и задачи Linear. Смена статусов, комментарии и удаление задач — только с вашим подтверждением.',
  },
  {
    id: 'calendly',
    name: 'Calendly',
    group: 'core',
    category: 'Встречи и расписание',
    icon: 'Calendar',
    authMode: 'oauth_dcr',
    url: 'https://mcp.calendly.com/',
    notice:
      'Читает типы событий, слоты и расписание. Запись и отмена встреч — только с вашим отдельным подтверждением.',
  },
  {
    id: 'stripe',
    name: 'Stripe',
    subtitle: 'Sandbox / Test Mode',
    group: 'core',
    category: 'Платежи и биллинг',
    icon: 'CreditCard',
    authMode: 'oauth_dcr',
    url: 'https://mcp.stripe.com',
    notice:
      'Финансовый сервис: начните с Sandbox/Test Mode и прав только на чтение. Платежи, возвраты и счета без отдельного подтверждения выключены.',
  },
  {
    id: 'airtable',
    name: 'Airtable',
    group: 'core',
    category: 'Базы и таблицы',
    icon: 'Table',
    authMode: 'oauth_dcr',
    url: 'https://mcp.airtable.com/mcp',
    notice:
      'Выберите только нужные базы Airtable. Изменение схемы, запись и удаление строк выключены без вашего явного подтверждения.',
  },
  {
    id: 'atlassian',
    name: 'Atlassian',
    subtitle: 'Jira & Confluence',
    group: 'core',
    category: 'Проекты и база знаний',
    icon: 'Layers',
    authMode: 'oauth_dcr',
    url: 'https://mcp.atlassian.com/v2/mcp',
    notice:
      'Доступ к выбранному вами сайту Atlassian Cloud. На старте читает задачи и страницы; изменения — только с вашим подтверждением.',
  },
  {
    id: 'intercom',
    name: 'Intercom',
    group: 'core',
    category: 'Поддержка клиентов',
    icon: 'MessageSquare',
    authMode: 'oauth_dcr',
    url: 'https://mcp.intercom.com/mcp',
    defaultRegion: 'us',
    regions: [
      { id: 'us', label: 'US', url: 'https://mcp.intercom.com/mcp' },
      { id: 'eu', label: 'EU', url: 'https://mcp.eu.intercom.com/mcp' },
    ],
    notice:
      'Выберите регион US или EU прямо на карточке. На старте только читает диалоги и статьи; ответы клиентам без подтверждения выключены.',
  },
  {
    id: 'figma',
    name: 'Figma',
    group: 'core',
    category: 'Дизайн и макеты',
    icon: 'PenTool',
    authMode: 'oauth_dcr',
    url: 'https://mcp.figma.com/mcp',
    notice:
      'Читает макеты, стили и комментарии Figma в рамках вашего тарифа (учитывайте лимиты Starter). Изменение файлов дизайна — только с вашим подтверждением.',
  },
  {
    id: 'google-maps-places',
    name: 'Google Maps & Places',
    group: 'core',
    category: 'Travel, Dining & Lifestyle',
    icon: 'MapPin',
    authMode: 'api_key_vault',
    url: 'https://mapstools.googleapis.com/mcp',
    key: {
      headerName: 'X-Goog-Api-Key',
      prefix: '',
      vaultLabelHint: 'vault:google-maps-api-key',
      docsUrl: 'https://console.cloud.google.com/apis/credentials',
    },
    notice:
      'Нужен ваш ключ Google Cloud API (хранится локально в Vault). Только чтение мест, рейтингов и маршрутов.',
  },
  {
    id: 'github',
    name: 'GitHub',
    group: 'core',
    category: 'Разработка и код',
    icon: 'GitBranch',
    authMode: 'api_key_vault',
    url: 'https://api.githubcopilot.com/mcp/',
    key: {
      headerName: 'Authorization',
      prefix: 'Bearer ',
      vaultLabelHint: 'vault:github-readonly-pat',
      docsUrl: 'https://github.com/settings/personal-access-tokens/new',
    },
    notice:
      'Создайте Fine-Grained Personal Access Token с доступом только на чтение к нужным репозиториям. Ключ лежит в Vault; запись и удаление веток — только с вашим подтверждением.',
  },
  {
    id: 'cloudflare',
    name: 'Cloudflare',
    group: 'dcr_bonus',
    category: 'Инфраструктура',
    icon: 'Cloud',
    authMode: 'oauth_dcr',
    url: 'https://mcp.cloudflare.com/mcp',
    notice:
      'На старте используйте для чтения DNS-зон, логов и статусов. Изменение DNS-записей, WAF и удаление ресурсов выключены без подтверждения.',
  },
  {
    id: 'posthog',
    name: 'PostHog',
    group: 'dcr_bonus',
    category: 'Продуктовая аналитика',
    icon: 'BarChart3',
    authMode: 'oauth_dcr',
    url: 'https://mcp.posthog.com/mcp',
    defaultRegion: 'us',
    regions: [
      { id: 'us', label: 'US', url: 'https://mcp.posthog.com/mcp' },
      { id: 'eu', label: 'EU', url: 'https://mcp.posthog.com/mcp' },
    ],
    notice:
      'Читает аналитику PostHog, воронки и статусы feature-флагов. Изменение флагов и экспериментов — только с вашим подтверждением.',
  },
  {
    id: 'vercel',
    name: 'Vercel',
    group: 'dcr_bonus',
    category: 'Деплой и хостинг',
    icon: 'Triangle',
    authMode: 'oauth_dcr',
    url: 'https://mcp.vercel.com',
    notice:
      'Читает проекты Vercel, статусы деплоев и логи сборки. Запуск деплоев, изменение переменных и удаление выключены без подтверждения.',
  },
  {
    id: 'make',
    name: 'Make',
    group: 'dcr_bonus',
    category: 'Автоматизация',
    icon: 'Workflow',
    authMode: 'oauth_dcr',
    url: 'https://mcp.make.com',
    notice:
      'На старте показывает доступные вам сценарии Make. Запуск сценария требует вашего явного подтверждения: он может расходовать операции.',
  },
];
