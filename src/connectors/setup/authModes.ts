/*
 * Turns the sign-in settings of a connector into the short texts on its card: a status, a label
 * and a line of technical details. Labels are kept as pairs of English and Russian. The technical
 * line is built in Russian only, and its English form comes from replacing known fragments, so a
 * new Russian fragment also needs an entry in the replacement list.
 */
import { loopbackPortFor } from '../../engine/connectors/oauthCallback';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { WRAPPER_FILE } from './craftPaths';

/**
 * Whether the service uses a stored key or a local program instead of a sign-in. Its read access
 * is then tested right after saving.
 */
export const isVaultKeyAuthMode = ({ authMode }: ConnectorSpec): boolean =>
  ['api_key_vault', 'mint_stdio', 'local_stdio'].includes(authMode);

export const isOAuthAuthMode = ({ authMode }: ConnectorSpec): boolean =>
  ['oauth_dcr', 'oauth_static_app'].includes(authMode);

export type CardStatus = 'not_connected' | 'verified' | 'error';

export const isVerifiedStatus = (status: CardStatus): boolean => status === 'verified';

export function cardStatusLabel(status: CardStatus): string {
  if (isVerifiedStatus(status)) return 'Проверен';
  return status === 'error' ? 'Ошибка' : 'Не подключён';
}

type Label = [english: string, russian: string];

function findAuthLabel(spec: ConnectorSpec): Label {
  // This flag goes before the mode. Zapier signs in with `oauth_dcr` too, but gets the longer
  // label because its rights are chosen on the provider's screen.
  if (spec.permissionsOnProviderScreen) {
    return [
      'OAuth sign-in · permissions on provider screen',
      'Вход через OAuth · права на экране провайдера',
    ];
  }
  switch (spec.authMode) {
    case 'oauth_dcr':
      return spec.dcrScopes
        ? ['OAuth sign-in · read-only', 'Вход через OAuth · только чтение']
        : ['OAuth sign-in', 'Вход через OAuth'];
    case 'api_key_vault':
      return ['API key from the Vault', 'Ключ API из Vault'];
    case 'oauth_static_app':
      return ['Your OAuth app', 'Ваше OAuth-приложение'];
    case 'local_stdio':
      return ['On your computer · no keys', 'На вашем компьютере · без ключей'];
    case 'mint_stdio':
      return spec.mint?.authType === 'none'
        ? ['Read-only · no key', 'Только чтение · без ключа']
        : ['Read-only · Vault', 'Только чтение · Vault'];
  }
}

/**
 * A language other than 'en' gives the Russian label.
 */
export function authModeLabel(spec: ConnectorSpec, language = 'ru'): string {
  const [english, russian] = findAuthLabel(spec);
  return language === 'en' ? english : russian;
}

function findTechDetail({ authMode, dcrScopes, local, mint, url, key }: ConnectorSpec): string {
  if (authMode === 'oauth_dcr') {
    return `OAuth 2.1 DCR${dcrScopes ? ` · scopes: ${dcrScopes.join(' ')}` : ''}`;
  }
  if (authMode === 'local_stdio' && local) {
    return `stdio: ${local.command} ${WRAPPER_FILE} --project <папка проекта> · Clean Room · ${local.license}`;
  }
  // This has to come before the last line, which would otherwise name a Vault variable for a
  // service that needs no key.
  if (mint?.authType === 'none') return 'без ключа';
  if (authMode === 'oauth_static_app' && url) return `OAuth App · порт ${loopbackPortFor(url)}`;
  if (authMode === 'api_key_vault') {
    // An empty header name also falls back to `Authorization`, because `||` is used instead of
    // `??`.
    const header = key?.headerName || 'Authorization';
    return `Заголовок: ${header} (${key?.prefix ? 'Bearer' : 'без Bearer'})`;
  }
  return `Переменная Vault: ${mint?.envName || 'TOLVA_CM_*'}`;
}

/** Summarizes the technical setup in one line. */
export const buildTechSummary = (spec: ConnectorSpec): string =>
  `ID: ${spec.id} · ${findTechDetail(spec)} · старт: enabled: false`;

/**
 * The separators around a fragment are part of the match and are put back by the English text.
 * «без ключа» keeps its trailing separator this way, so the entry for «старт» can still match
 * after it.
 */
const englishReplacements: [russian: string, english: string][] = [
  ['<папка проекта>', '<project folder>'],
  [' · без ключа · ', ' · no key · '],
  [' · порт ', ' · port '],
  ['без Bearer', 'no Bearer'],
  [' · Заголовок: ', ' · Header: '],
  [' · Переменная Vault: ', ' · Vault variable: '],
  [' · старт: enabled: false', ' · start: enabled: false'],
];

/**
 * Each replacement works on the result of the one before and changes the first match only.
 */
export const connectorTechSummary = (spec: ConnectorSpec, language: string): string =>
  language === 'en'
    ? englishReplacements.reduce(
        (text, [russian, english]) => text.replace(russian, english),
        buildTechSummary(spec),
      )
    : buildTechSummary(spec);
