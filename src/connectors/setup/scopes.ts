/**
 * Judges from the names alone whether a set of OAuth scopes is limited to reading. Each scope
 * needs permitted characters, must not be a listed write scope, and must not contain a word that
 * suggests writing.
 */
const googleScopePrefix = 'https://www.googleapis.com/auth';

/**
 * Needed for names that mention no action, such as `drive` or `calendar`, which the pattern below
 * doesn't catch.
 */
const writeScopes = new Set([
  'https://mail.google.com/',
  `${googleScopePrefix}/gmail.modify`,
  `${googleScopePrefix}/gmail.send`,
  `${googleScopePrefix}/gmail.compose`,
  `${googleScopePrefix}/calendar`,
  `${googleScopePrefix}/calendar.events`,
  `${googleScopePrefix}/drive`,
  'chat:write',
  'channels:manage',
  'files:write',
  'canvases:write',
  'api://workiq.svc.cloud.microsoft/WorkIQ.Act',
  'Mail.Send',
  'Mail.ReadWrite',
  'Files.ReadWrite',
  'Calendars.ReadWrite',
  'secrets:read',
  'transfers:request',
  'cards:manage',
  'ledgers:delete',
  'files.permanent_delete',
  'files.content.write',
  'database:write',
  'projects:write',
  'data:read_write',
  'write',
  'project:write',
  'event:write',
  'alerts:write',
]);

const writeScopePattern = /write|manage|send|modify|delete|admin|secrets|transfer|request|\.act$/i;
/**
 * Printable ASCII characters except the double quote and the backslash, as in the OAuth grammar
 * for scopes.
 */
const scopePattern = /^[\x21\x23-\x5b\x5d-\x7e]{1,256}$/;

/**
 * The length check matters because `every` is true for an empty list.
 */
export const isReadOnlyScopeSet = (scopes: readonly string[]): boolean =>
  scopes.length > 0 &&
  scopes.length <= 32 &&
  scopes.every(
    (scope) =>
      scopePattern.test(scope) && !writeScopes.has(scope) && !writeScopePattern.test(scope),
  );
