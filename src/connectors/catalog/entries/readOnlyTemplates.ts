/*
 * Builds two lists of read-only catalogue entries, combining hand-written display texts with
 * connection fields taken from a manifest. Both lists get those fields from `createMintFields`.
 * The first passes manifest objects built in code; the second goes through
 * `createFixedMintFields`, which parses a stored JSON text and keeps that text and its hash beside
 * the parsed result. All of this runs once, when the module is loaded, so a manifest text or base
 * URL that cannot be parsed makes the import itself fail.
 */
import type { ConnectorMintManifest, ConnectorMintSpec } from '../../../engine/connectors/types';
import { eventbrite, flightAware, n8n, wise, zendesk } from '../manifests/templates';
import { MINT_MANIFEST_TEXTS } from '../manifests/texts';
import type { ConnectorEntry } from './ConnectorEntry';

/**
 * Derives the fields of a catalogue entry from its manifest, which describes the web API of the
 * service. `overrides` adds what the manifest does not contain, such as the domain of the user's
 * own instance.
 */
function createMintFields(
  template: ConnectorMintManifest,
  overrides: Partial<ConnectorMintSpec> = {},
): Pick<ConnectorEntry, 'group' | 'authMode' | 'mint'> {
  // Only `auth` and `baseUrl` are read here. The whole manifest also goes into the result by
  // reference as `manifestTemplate`, so a later change to that object would show in the entry too.
  const { auth, baseUrl } = template;
  const { host, pathname } = new URL(baseUrl);
  // `headerName` is spread conditionally, so a manifest without one, such as a bearer manifest,
  // produces no such key at all instead of one set to undefined. `overrides` comes last and
  // therefore wins over a derived field of the same name. The merge is shallow: a nested object in
  // `overrides` replaces the derived one completely.
  return {
    group: 'mint_readonly',
    authMode: 'mint_stdio',
    mint: {
      envName: auth.envName ?? '',
      authType: auth.type,
      ...(auth.headerName && { headerName: auth.headerName }),
      defaultHost: host,
      basePath: pathname === '/' ? '' : pathname,
      manifestTemplate: template,
      ...overrides,
    },
  };
}

/**
 * Limiting `id` to the keys of the text table lets the type checker refuse an id that has no
 * stored manifest. Unlike `createMintFields`, this function also supplies `id` and `release`, so
 * the entries that use it add only their display texts.
 */
function createFixedMintFields(id: keyof typeof MINT_MANIFEST_TEXTS) {
  // Text and hash are taken from one record under the same id, so an entry cannot combine the text
  // of one service with the hash of another.
  const { text, sha256 } = MINT_MANIFEST_TEXTS[id];
  // The raw text has to travel with the hash, because parsing and serialising it again may change
  // whitespace or escapes and so give a different hash. The hash is only passed on here, not
  // calculated.
  const manifestFields = { rawManifestJson: text, expectedManifestSha256: sha256 };
  // `JSON.parse` returns `any`, so the compiler does not check the shape of the stored manifest.
  // The text and hash are passed as overrides and therefore end up inside `mint`, not at the top
  // level of the entry.
  return { id, release: 'mint658', ...createMintFields(JSON.parse(text), manifestFields) };
}

/**
 * The `mint` part of these entries has no raw text or hash. Each id is written by hand and equals
 * the `serviceId` of its manifest, so both must change together. The id 'n8n-readonly' is also
 * listed in the catalogue's group rules; renaming it only here would move the card out of the
 * aggregators. The n8n and Zendesk manifests contain an example host, which is why these two
 * entries add `customDomain` for the user's own one.
 */
export const firstTemplates: ConnectorEntry[] = [
  {
    id: 'wise-readonly',
    name: 'Wise (Read-Only)',
    category: 'Финансы',
    icon: 'Wallet',
    ...createMintFields(wise),
    notice:
      'Только чтение профилей, балансов, выписок и курсов Wise. Используйте токен Wise с правом только на чтение из Vault; переводы и любые изменения заблокированы.',
  },
  {
    id: 'flightaware-aeroapi',
    name: 'FlightAware (AeroAPI v4)',
    category: 'Travel & Рейсы',
    icon: 'Plane',
    ...createMintFields(flightAware),
    notice:
      'Только чтение статусов рейсов, аэропортов и задержек с ключом из Vault. Действует квота запросов вашего тарифа FlightAware.',
  },
  {
    id: 'eventbrite-readonly',
    name: 'Eventbrite (Read-Only)',
    category: 'Lifestyle & События',
    icon: 'Ticket',
    ...createMintFields(eventbrite),
    notice:
      'Только чтение профиля Eventbrite, организаций, событий и списков гостей с токеном из Vault. Создание и отмена событий заблокированы.',
  },
  {
    id: 'n8n-readonly',
    name: 'n8n (Read-Only)',
    category: 'Автоматизация',
    icon: 'GitFork',
    ...createMintFields(n8n, {
      customDomain: {
        label: 'Публичный HTTPS-домен вашего n8n',
        placeholder: 'your-company.app.n8n.cloud',
        helpText:
          'Введите только домен (без пути и JSON) — подпись и адрес проверятся автоматически.',
      },
    }),
    notice:
      'Только чтение списка сценариев и журналов запусков вашего публичного HTTPS-сервера n8n. Запуск, активация и удаление сценариев заблокированы; локальные IP запрещены.',
  },
  {
    id: 'zendesk-support-readonly',
    name: 'Zendesk Support (Read-Only)',
    category: 'Поддержка клиентов',
    icon: 'LifeBuoy',
    defaultRegion: 'us',
    regions: [
      { id: 'us', label: 'US' },
      { id: 'eu', label: 'EU' },
    ],
    ...createMintFields(zendesk, {
      customDomain: {
        label: 'Ваш поддомен Zendesk',
        placeholder: 'your-company.zendesk.com',
        requiredSuffix: '.zendesk.com',
        helpText:
          'Введите только поддомен *.zendesk.com — подпись и адрес проверятся автоматически.',
      },
    }),
    notice:
      'Только чтение и поиск обращений в вашем поддомене Zendesk с токеном из Vault. Ответы клиентам и изменение обращений заблокированы.',
  },
];

/**
 * Templates whose manifest is stored as an exact text with its hash. This is possible because
 * each of these services has only one host.
 */
export const laterTemplates: ConnectorEntry[] = [
  {
    ...createFixedMintFields('pipedrive-readonly'),
    name: 'Pipedrive (Read-Only)',
    category: 'CRM и продажи',
    icon: 'Users',
    notice:
      'Только чтение сделок, контактов, организаций и дел Pipedrive с токеном API из Vault. Создание и изменение записей заблокированы.',
    en: {
      category: 'CRM & sales',
      notice:
        'Read-only Pipedrive deals, contacts, organizations and activities with an API token from the Vault. Creating and changing records is blocked.',
    },
  },
  {
    ...createFixedMintFields('typeform-readonly'),
    name: 'Typeform (Read-Only)',
    category: 'Формы и лиды',
    icon: 'FormInput',
    notice:
      'Только чтение форм и ответов Typeform с токеном из Vault. Создание, изменение и удаление форм заблокированы.',
    en: {
      category: 'Forms & leads',
      notice:
        'Read-only Typeform forms and responses with a token from the Vault. Creating, changing and deleting forms is blocked.',
    },
  },
  {
    ...createFixedMintFields('open-meteo-weather'),
    name: 'Open-Meteo (Погода)',
    category: 'Travel & Погода',
    icon: 'CloudSun',
    notice:
      'Текущая погода и прогноз по координатам. Бесплатно, ключ не нужен — просто сохраните и проверьте.',
    en: {
      category: 'Travel & weather',
      notice:
        'Current weather and forecast by coordinates. Free, no key needed — just save and check.',
    },
  },
  {
    ...createFixedMintFields('gitlab-readonly'),
    name: 'GitLab (Read-Only)',
    category: 'Разработка и код',
    icon: 'Gitlab',
    notice:
      'Только чтение проектов, задач, merge request и пайплайнов GitLab с токеном read_api из Vault. Запись и запуск пайплайнов заблокированы.',
    en: {
      category: 'Development & code',
      notice:
        'Read-only GitLab projects, issues, merge requests and pipelines with a read_api token from the Vault. Writing and starting pipelines is blocked.',
    },
  },
  {
    ...createFixedMintFields('todoist-readonly'),
    name: 'Todoist (Read-Only)',
    category: 'Задачи и проекты',
    icon: 'ListTodo',
    notice:
      'Только чтение проектов и задач Todoist (3 GET-вызова) — запасной вариант, если вход через OAuth просит доступ на запись.',
    en: {
      category: 'Tasks & projects',
      notice:
        'Read-only Todoist projects and tasks (3 GET calls) — a fallback when the OAuth sign-in asks for write access.',
    },
  },
];
