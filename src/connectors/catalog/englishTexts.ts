/** English texts for catalogue entries without an `en` field. */
export const CONNECTOR_CATEGORY_EN: ReadonlyMap<string, string> = new Map([
  ['Продуктивность и знания', 'Productivity & knowledge'],
  ['Задачи и проекты', 'Tasks & projects'],
  ['Встречи и расписание', 'Meetings & scheduling'],
  ['Платежи и биллинг', 'Payments & billing'],
  ['Базы и таблицы', 'Bases & spreadsheets'],
  ['Проекты и база знаний', 'Projects & knowledge base'],
  ['Поддержка клиентов', 'Customer support'],
  ['Дизайн и макеты', 'Design & mockups'],
  ['Разработка и код', 'Development & code'],
  ['Инфраструктура', 'Infrastructure'],
  ['Продуктовая аналитика', 'Product analytics'],
  ['Деплой и хостинг', 'Deploy & hosting'],
  ['Автоматизация', 'Automation'],
  ['Финансы', 'Finance'],
  ['Travel & Рейсы', 'Travel & flights'],
  ['Lifestyle & События', 'Lifestyle & events'],
  ['Почта и календарь', 'Mail & calendar'],
  ['Командные коммуникации', 'Team communication'],
  ['CRM и продажи', 'CRM & sales'],
  ['Почта, календарь и офис', 'Mail, calendar & office'],
]);

/**
 * The key is the complete Russian subtitle, not a service ID, so entries with the same wording
 * share one translation. A Map compares keys exactly: a changed letter, space or bracket in the
 * catalogue entry makes the lookup return undefined, and the key here has to be changed with it.
 * An entry that carries its own English subtitle in its en field needs no row. The catalogue test
 * searches the English subtitles for Cyrillic letters, so a Russian subtitle that is left without
 * a translation makes it fail.
 */
export const CONNECTOR_SUBTITLE_EN: ReadonlyMap<string, string> = new Map([
  ['Корпоративный MCP (Read-Only)', 'Corporate MCP (Read-Only)'],
]);

/**
 * Only a name that contains Russian words needs a row; a name in Latin letters reads the same in
 * both languages. The key is the whole display name, including the part in brackets, so looking up
 * just "Open-Meteo" finds nothing. Only the bracketed word differs in the translation, and the
 * product name stays as it is. Renaming the service in its catalogue entry means changing the key
 * here too, or the lookup misses and the catalogue test can find Cyrillic letters in the English
 * name.
 */
export const CONNECTOR_NAME_EN: ReadonlyMap<string, string> = new Map([
  ['Open-Meteo (Погода)', 'Open-Meteo (Weather)'],
]);

/** Labels, hints and notes of the form fields. */
export const CONNECTOR_FIELD_TEXT_EN: ReadonlyMap<string, string> = new Map([
  ['Публичный HTTPS-домен вашего n8n', 'Public HTTPS domain of your n8n'],
  [
    'Введите только домен (без пути и JSON) — подпись и адрес проверятся автоматически.',
    'Enter the domain only (no path, no JSON) — the signature and address are checked automatically.',
  ],
  ['Ваш поддомен Zendesk', 'Your Zendesk subdomain'],
  [
    'Введите только поддомен *.zendesk.com — подпись и адрес проверятся автоматически.',
    'Enter only the *.zendesk.com subdomain — the signature and address are checked automatically.',
  ],
  [
    'Только User Token Scopes. Bot Token Scopes, Event Subscriptions и Socket Mode выключены (нет конфликта с вашими ботами).',
    'User Token Scopes only. Bot Token Scopes, Event Subscriptions and Socket Mode are off (no conflict with your bots).',
  ],
  [
    'HubSpot выдаёт права по роли пользователя: для строгого чтения войдите с ролью View-only. Список выше — эквивалент этих прав.',
    "HubSpot grants permissions by the user's role: sign in with a View-only role for strict read-only. The list above is the equivalent of those permissions.",
  ],
  [
    'Client Secret необязателен: Public Client + PKCE. Нужно согласие администратора тенанта (Tenant Admin Consent).',
    'Client Secret is optional: Public Client + PKCE. Tenant Admin Consent is required.',
  ],
]);

/**
 * Keyed by service ID, unlike the maps above, which use the Russian text as the key. Rewording a
 * Russian notice therefore does not break the lookup, but nothing signals that the English one is
 * now out of date: the catalogue test looks only for Cyrillic letters, not for a matching meaning.
 * Change both together, above all where a notice says which actions are blocked or need
 * confirmation. Renaming an ID orphans its row. Published aggregators need no row, because
 * parseEntry requires an English notice and stores it in the en field.
 */
export const CONNECTOR_NOTICE_EN: Readonly<Record<string, string>> = {
  notion:
    'Start with a limited set of pages and use read and search operations. Editing and deleting pages only with your confirmation.',
  linear:
    'Reads Linear projects, teams and issues. Status changes, comments and deleting issues only with your confirmation.',
  calendly:
    'Reads event types, slots and schedules. Booking and cancelling meetings only with your separate confirmation.',
  stripe:
    'Financial service: start with Sandbox/Test Mode and read permissions only. Payments, refunds and invoices are off without separate confirmation.',
  airtable:
    'Pick only the Airtable bases you need. Schema changes, writing and deleting records are off without your explicit confirmation.',
  atlassian:
    'Access to the Atlassian Cloud site you choose. At the start it reads tickets and pages; changes only with your confirmation.',
  intercom:
    'Choose the US or EU region right on the card. At the start it only reads conversations and articles; replying to customers without confirmation is off.',
  figma:
    'Reads Figma designs, styles and comments on your plan (mind the Starter limits). Changes to design files only with your confirmation.',
  'google-maps-places':
    'Needs your Google Cloud API key (kept locally in the Vault). Read-only places, ratings and routes.',
  github:
    'Create a Fine-Grained Personal Access Token with read-only access to the repositories you need. The key lives in the Vault; writing and deleting branches only with your confirmation.',
  cloudflare:
    'At the start use it to read DNS zones, logs and statuses. Changing DNS records, WAF and deleting resources is off without confirmation.',
  posthog:
    'Reads PostHog analytics, funnels and feature-flag statuses. Changing flags and experiments only with your confirmation.',
  vercel:
    'Reads Vercel projects, deploy statuses and build logs. Starting deploys, changing variables and deleting are off without confirmation.',
  make: 'At the start it lists your available Make scenarios. Running a scenario needs your explicit confirmation because it can use operations.',
  'wise-readonly':
    'Read-only Wise profiles, balances, statements and rates. Use a read-only Wise token from the Vault; transfers and any changes are blocked.',
  'flightaware-aeroapi':
    "Read-only flight statuses, airports and delays with a key from the Vault. Your FlightAware plan's request quota applies.",
  'eventbrite-readonly':
    'Read-only Eventbrite profile, organizations, events and guest lists with a token from the Vault. Creating and cancelling events is blocked.',
  'n8n-readonly':
    'Read-only workflow list and execution logs of your public HTTPS n8n instance. Running, activating and deleting workflows is blocked; local IPs are not allowed.',
  'zendesk-support-readonly':
    'Read-only ticket reading and search in your Zendesk subdomain with a token from the Vault. Replying to customers and changing tickets is blocked.',
  'google-workspace':
    'Connects strictly read-only at the start (gmail.readonly, calendar.readonly) through your GCP OAuth App (Testing ≤100 users, $0). Sending, changing and deleting mail or events is forbidden.',
  'slack-mcp':
    'A separate read-only Slack App (is_mcp_enabled) without a Bot Token or webhooks — no conflict with your working bot. Reads public channels and search; sending messages (chat:write) and deleting are forbidden.',
  'hubspot-mcp':
    "Connects through the HubSpot MCP Auth App (OAuth 2.1 + PKCE). Permissions follow the HubSpot user's role: use a View-only role for strict read-only. Creating, editing and deleting contacts or deals only with your confirmation.",
  'microsoft-365':
    'Corporate Microsoft 365 through Work IQ MCP and Entra ID. Needs an active M365 subscription and Tenant Admin Consent. Read-only (WorkIQRead); WorkIQ.Act, sending mail or Teams messages and deleting are forbidden.',
};
