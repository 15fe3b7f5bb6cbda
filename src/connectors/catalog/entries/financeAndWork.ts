/*
 * Lists finance, work and developer services from one release as self-contained data, ordered by
 * group: finance first, then core, then dcr_bonus. How an entry limits access depends on its
 * sign-in. OAuth entries either name the scopes to request, leave the choice to the provider's own
 * screen, or do both, while Render uses a key from the Vault and has neither. The notice then
 * tells the user in words what those fields ask for, in Russian and again under en. Fields and
 * texts are not linked by code, so they have to be kept in step by hand.
 */
import type { ConnectorEntry } from './ConnectorEntry';

export const financeAndWork: ConnectorEntry[] = [
  {
    id: 'mercury',
    name: 'Mercury',
    group: 'finance',
    release: 'wave2a',
    category: 'Финансы и банкинг',
    icon: 'Landmark',
    authMode: 'oauth_dcr',
    url: 'https://mcp.mercury.com/mcp',
    dcrScopes: ['read', 'offline_access'],
    notice:
      'Чтение счетов, балансов и операций Mercury. Запрашиваются только read и offline_access — переводы, управление картами и удаление не запрашиваются никогда.',
    en: {
      category: 'Finance & banking',
      notice:
        'Read Mercury accounts, balances and transactions. Only read and offline_access are requested — transfers, card management and deletion are never asked for.',
    },
  },
  {
    id: 'paypal',
    name: 'PayPal',
    group: 'finance',
    release: 'wave2a',
    category: 'Платежи',
    icon: 'Wallet',
    authMode: 'oauth_dcr',
    permissionsOnProviderScreen: true,
    url: 'https://mcp.paypal.com/mcp',
    notice:
      'Читает операции, счета и споры PayPal. Уровень доступа вы выбираете на экране PayPal; счета, возвраты и платежи — только с вашим подтверждением.',
    en: {
      category: 'Payments',
      notice:
        'Reads PayPal transactions, invoices and disputes. You choose the access level on the PayPal screen; invoices, refunds and payments only with your confirmation.',
    },
  },
  {
    id: 'paddle',
    name: 'Paddle',
    group: 'finance',
    release: 'wave2a',
    category: 'Подписки и биллинг',
    icon: 'Receipt',
    authMode: 'oauth_dcr',
    permissionsOnProviderScreen: true,
    url: 'https://mcp.paddle.com/mcp',
    dcrScopes: ['openid', 'profile', 'email', 'offline_access'],
    notice:
      'Читает товары, цены, подписки и транзакции Paddle. Права вы выбираете на экране Paddle; изменение цен и подписок и возвраты — только с вашим подтверждением.',
    en: {
      category: 'Subscriptions & billing',
      notice:
        'Reads Paddle products, prices, subscriptions and transactions. You choose the permissions on the Paddle screen; changing prices or subscriptions and refunds only with your confirmation.',
    },
  },
  {
    id: 'square',
    name: 'Square',
    group: 'finance',
    release: 'wave2a',
    category: 'Платежи и POS',
    icon: 'Store',
    authMode: 'oauth_dcr',
    permissionsOnProviderScreen: true,
    url: 'https://mcp.squareup.com/mcp',
    notice:
      'Читает заказы, каталог, клиентов и платежи Square. Права вы выбираете на экране Square; платежи, возвраты и правка каталога — только с вашим подтверждением.',
    en: {
      category: 'Payments & POS',
      notice:
        'Reads Square orders, catalog, customers and payments. You choose the permissions on the Square screen; payments, refunds and catalog edits only with your confirmation.',
    },
  },
  {
    id: 'clickup',
    name: 'ClickUp',
    group: 'core',
    release: 'wave2a',
    category: 'Задачи и проекты',
    icon: 'ListChecks',
    authMode: 'oauth_dcr',
    url: 'https://mcp.clickup.com/mcp',
    dcrScopes: ['read'],
    notice:
      'Чтение пространств, списков и задач ClickUp. Запрашивается только read — создание, изменение и удаление задач выключены.',
    en: {
      category: 'Tasks & projects',
      notice:
        'Read ClickUp spaces, lists and tasks. Only read is requested — creating, changing and deleting tasks is off.',
    },
  },
  {
    id: 'monday',
    name: 'monday.com',
    group: 'core',
    release: 'wave2a',
    category: 'CRM и операции',
    icon: 'Kanban',
    authMode: 'oauth_dcr',
    permissionsOnProviderScreen: true,
    url: 'https://mcp.monday.com/mcp',
    notice:
      'Читает доски, элементы и обновления monday.com. Права вы выбираете на экране monday.com; изменение элементов — только с вашим подтверждением.',
    en: {
      category: 'CRM & operations',
      notice:
        'Reads monday.com boards, items and updates. You choose the permissions on the monday.com screen; changing items only with your confirmation.',
    },
  },
  {
    id: 'dropbox',
    name: 'Dropbox',
    group: 'core',
    release: 'wave2a',
    category: 'Файлы',
    icon: 'HardDrive',
    authMode: 'oauth_dcr',
    url: 'https://mcp.dropbox.com/mcp',
    dcrScopes: ['account_info.read', 'files.metadata.read', 'files.content.read', 'sharing.read'],
    notice:
      'Чтение файлов, папок и общих ссылок Dropbox. Загрузка, перемещение и удаление файлов не запрашиваются.',
    en: {
      category: 'Files',
      notice:
        'Read Dropbox files, folders and shared links. Uploading, moving and deleting files are never asked for.',
    },
  },
  {
    id: 'todoist',
    name: 'Todoist',
    group: 'core',
    release: 'wave2a',
    category: 'Задачи и проекты',
    icon: 'ListTodo',
    authMode: 'oauth_dcr',
    url: 'https://ai.todoist.net/mcp',
    dcrScopes: ['data:read', 'user:read'],
    notice:
      'Чтение проектов и задач Todoist с правами data:read и user:read. Если вход отклоняет эти права, используйте шаблон «Todoist (Read-Only)».',
    en: {
      category: 'Tasks & projects',
      notice:
        'Read Todoist projects and tasks with data:read and user:read. If sign-in rejects these scopes, use the «Todoist (Read-Only)» template.',
    },
  },
  {
    id: 'supabase',
    name: 'Supabase',
    group: 'dcr_bonus',
    release: 'wave2a',
    category: 'Базы данных',
    icon: 'Database',
    authMode: 'oauth_dcr',
    url: 'https://mcp.supabase.com/mcp',
    dcrScopes: [
      'organizations:read',
      'projects:read',
      'database:read',
      'analytics:read',
      'storage:read',
    ],
    notice:
      'Чтение организаций, проектов, схем и логов Supabase. Запись в базу, миграции и удаление проектов не запрашиваются.',
    en: {
      category: 'Databases',
      notice:
        'Read Supabase organizations, projects, schemas and logs. Writing to the database, migrations and deleting projects are never asked for.',
    },
  },
  {
    id: 'sentry',
    name: 'Sentry',
    group: 'dcr_bonus',
    release: 'wave2a',
    category: 'Мониторинг ошибок',
    icon: 'Bug',
    authMode: 'oauth_dcr',
    url: 'https://mcp.sentry.dev/mcp',
    dcrScopes: ['org:read', 'dashboard:read'],
    notice:
      'Чтение организаций, дашбордов и ошибок Sentry. Изменение статусов, проектов и оповещений не запрашивается.',
    en: {
      category: 'Error monitoring',
      notice:
        'Read Sentry organizations, dashboards and errors. Changing statuses, projects and alerts is never asked for.',
    },
  },
  {
    id: 'neon',
    name: 'Neon',
    group: 'dcr_bonus',
    release: 'wave2a',
    category: 'Базы данных',
    icon: 'Database',
    authMode: 'oauth_dcr',
    url: 'https://mcp.neon.tech/mcp',
    dcrScopes: ['read'],
    notice:
      'Чтение проектов, веток и схем Neon. Запрашивается только read — создание веток, миграции и удаление выключены.',
    en: {
      category: 'Databases',
      notice:
        'Read Neon projects, branches and schemas. Only read is requested — creating branches, migrations and deleting are off.',
    },
  },
  {
    id: 'render',
    name: 'Render',
    group: 'dcr_bonus',
    release: 'wave2a',
    category: 'Деплой и хостинг',
    icon: 'Server',
    authMode: 'api_key_vault',
    url: 'https://mcp.render.com/mcp',
    key: {
      headerName: 'Authorization',
      prefix: 'Bearer ',
      vaultLabelHint: 'vault:render-api-key',
      docsUrl: 'https://dashboard.render.com/u/settings#api-keys',
    },
    notice:
      'Чтение сервисов, деплоев, логов и метрик Render с ключом API из Vault. Деплои и перезапуски требуют вашего подтверждения.',
    en: {
      category: 'Deploy & hosting',
      notice:
        'Read Render services, deploys, logs and metrics with an API key from the Vault. Deploys and restarts need your confirmation.',
    },
  },
];
