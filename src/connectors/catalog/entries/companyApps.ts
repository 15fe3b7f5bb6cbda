/*
 * Describes services that sign in through an OAuth app registered by the user, and gives each one
 * the callback addresses that the app has to accept. An entry passes its server url and app
 * settings to one helper, which returns the shared group and auth mode, the url and a finished
 * oauthApp block. The entry spreads that result among its own fields. The helper runs while the
 * array is being built, so both callback functions are called at import, and a later change in
 * what they return does not reach these entries.
 */
import { loopbackCallbackUrl } from '../../../engine/connectors/oauthCallback';
import type { ConnectorOAuthAppSpec } from '../../../engine/connectors/types';
import { getCloudCallbackUrl } from '../addresses';
import type { ConnectorEntry } from './ConnectorEntry';

/**
 * The redirectUris are left out of the input because the helper computes them. An entry that tries
 * to pass its own fails type checking, which keeps the callback addresses derived in one place.
 */
interface OAuthAppOptions extends Omit<ConnectorOAuthAppSpec, 'redirectUris'> {
  /**
   * Used twice by the helper: as the entry's own url and as the input for the loopback callback.
   * Destructuring takes it out of the app settings, so it does not end up inside oauthApp.
   */
  url: string;
}

/**
 * The computed redirectUris come after the spread of app, so they would win even if an untyped
 * caller passed the same field. For Slack, the url becomes the entry's url and also feeds
 * loopbackCallbackUrl, while the vault hints and scopes land in oauthApp. A changed url can
 * therefore change the callback that the provider must have registered. In the entries this spread
 * follows fields such as id and regions, so its group, authMode, url and oauthApp override earlier
 * ones of the same name. HubSpot's url must also stay equal to its default region's url.
 */
const createOAuthAppFields = ({ url, ...app }: OAuthAppOptions) =>
  ({
    group: 'oauth_app_wave15',
    authMode: 'oauth_static_app',
    url,
    oauthApp: {
      ...app,
      redirectUris: { localLoopback: loopbackCallbackUrl(url), cloudHttps: getCloudCallbackUrl() },
    },
  }) satisfies Partial<ConnectorEntry>;

/** Services that need an OAuth app which the user creates at the provider. */
export const companyApps: ConnectorEntry[] = [
  {
    id: 'google-workspace',
    name: 'Google Workspace',
    subtitle: 'Gmail & Google Calendar (Read-Only)',
    category: 'Почта и календарь',
    icon: 'Mail',
    ...createOAuthAppFields({
      url: 'https://workspacemcp.googleapis.com/mcp/v1',
      setupDocsUrl: 'https://console.cloud.google.com/apis/credentials',
      internalGuideRef: 'GUIDE-55',
      clientIdVaultHint: 'vault:TOLVA_GOOGLE_OAUTH_CLIENT_ID',
      clientSecretVaultHint: 'vault:TOLVA_GOOGLE_OAUTH_CLIENT_SECRET',
      clientSecretRequired: true,
      readOnlyScopes: [
        'https://www.googleapis.com/auth/gmail.readonly',
        'https://www.googleapis.com/auth/calendar.readonly',
        'openid',
        'email',
        'profile',
      ],
      sendScopesInOAuthPayload: true,
    }),
    notice:
      'На старте подключается строго на чтение (gmail.readonly, calendar.readonly) через ваше GCP OAuth App (Testing ≤100 пользователей, $0). Отправка, изменение и удаление писем и событий запрещены.',
  },
  {
    id: 'slack-mcp',
    name: 'Slack',
    subtitle: 'Корпоративный MCP (Read-Only)',
    category: 'Командные коммуникации',
    icon: 'MessageSquare',
    ...createOAuthAppFields({
      url: 'https://mcp.slack.com/mcp',
      setupDocsUrl: 'https://api.slack.com/apps',
      clientIdVaultHint: 'vault:TOLVA_SLACK_MCP_CLIENT_ID',
      clientSecretVaultHint: 'vault:TOLVA_SLACK_MCP_CLIENT_SECRET',
      clientSecretRequired: true,
      readOnlyScopes: [
        'channels:read',
        'channels:history',
        'users:read',
        'search:read.public',
        'search:read.private',
        'search:read.im',
        'search:read.mpim',
      ],
      sendScopesInOAuthPayload: true,
      scopesNote:
        'Только User Token Scopes. Bot Token Scopes, Event Subscriptions и Socket Mode выключены (нет конфликта с вашими ботами).',
    }),
    notice:
      'Отдельное приложение Slack только для чтения (is_mcp_enabled) без Bot Token и вебхуков — нет конфликта с вашим рабочим ботом. Читает публичные каналы и поиск; отправка сообщений (chat:write) и удаление запрещены.',
  },
  {
    id: 'hubspot-mcp',
    name: 'HubSpot',
    subtitle: 'CRM (Read-Only)',
    category: 'CRM и продажи',
    icon: 'Layers',
    defaultRegion: 'us',
    regions: [
      { id: 'us', label: 'US', url: 'https://mcp.hubspot.com' },
      { id: 'eu', label: 'EU', url: 'https://mcp.hubspot.com' },
    ],
    ...createOAuthAppFields({
      url: 'https://mcp.hubspot.com',
      setupDocsUrl: 'https://developers.hubspot.com/',
      clientIdVaultHint: 'vault:TOLVA_HUBSPOT_MCP_CLIENT_ID',
      clientSecretVaultHint: 'vault:TOLVA_HUBSPOT_MCP_CLIENT_SECRET',
      clientSecretRequired: true,
      readOnlyScopes: [
        'crm.objects.contacts.read',
        'crm.objects.companies.read',
        'crm.objects.deals.read',
        'crm.objects.owners.read',
      ],
      sendScopesInOAuthPayload: false,
      scopesNote:
        'HubSpot выдаёт права по роли пользователя: для строгого чтения войдите с ролью View-only. Список выше — эквивалент этих прав.',
    }),
    notice:
      'Подключается через HubSpot MCP Auth App (OAuth 2.1 + PKCE). Права зависят от роли пользователя HubSpot: для строгого чтения используйте роль View-only. Создание, изменение и удаление контактов и сделок — только с вашим подтверждением.',
  },
  {
    id: 'microsoft-365',
    name: 'Microsoft 365',
    subtitle: 'Work IQ MCP (Outlook, Calendar, Files · Read-Only)',
    category: 'Почта, календарь и офис',
    icon: 'Cloud',
    ...createOAuthAppFields({
      url: 'https://workiq.svc.cloud.microsoft/mcp',
      setupDocsUrl: 'https://entra.microsoft.com/',
      clientIdVaultHint: 'vault:TOLVA_M365_OAUTH_CLIENT_ID',
      clientSecretVaultHint: 'vault:TOLVA_M365_OAUTH_CLIENT_SECRET',
      clientSecretRequired: false,
      readOnlyScopes: [
        'api://workiq.svc.cloud.microsoft/WorkIQRead',
        'offline_access',
        'openid',
        'profile',
      ],
      sendScopesInOAuthPayload: true,
      scopesNote:
        'Client Secret необязателен: Public Client + PKCE. Нужно согласие администратора тенанта (Tenant Admin Consent).',
    }),
    notice:
      'Корпоративный Microsoft 365 через Work IQ MCP и Entra ID. Нужны действующая подписка M365 и Tenant Admin Consent. Только чтение (WorkIQRead); WorkIQ.Act, отправка писем и сообщений Teams и удаление запрещены.',
  },
];
