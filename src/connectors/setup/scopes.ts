const google = 'https://www.googleapis.com/auth';

const writingScopes = new Set([
  'https://mail.google.com/',
  `${google}/gmail.modify`,
  `${google}/gmail.send`,
  `${google}/gmail.compose`,
  `${google}/calendar`,
  `${google}/calendar.events`,
  `${google}/drive`,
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

const writingWords = /write|manage|send|modify|delete|admin|secrets|transfer|request|\.act$/i;
/** Printable, without the double quote and the backslash. */
const scopeForm = /^[\x21\x23-\x5b\x5d-\x7e]{1,256}$/;

export const isReadOnlyScopeSet = (scopes: readonly string[]): boolean =>
  scopes.length > 0 &&
  scopes.length <= 32 &&
  scopes.every(
    (scope) => scopeForm.test(scope) && !writingScopes.has(scope) && !writingWords.test(scope),
  );
