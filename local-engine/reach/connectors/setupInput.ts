/*
 * Reads from a request how a server shall be reached, as a program or as an address, and checks
 * it. The client sees saved secrets only in hidden form, so it may send back a placeholder, which
 * is filled in from the stored setup. Stored headers and the OAuth app are at hand only while the
 * origin of the address stays the same. Whatever breaks a rule is refused with the name of its
 * field.
 */
import { restoreAddress, restoreArgs } from '../../base/hidden';
import type { Input } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { needComputer } from '../../people/access';
import { readCommandLine } from './commandLine';
import { isOwnAddress } from './outside';
import type { AddressSetup, OAuthApp, ProgramSetup, Setup } from './servers';
import { needVaultItems, type Values } from './values';

const VALUE = { max: 20_000, mayBeBlank: true };
const MAX_VALUES = 64;
/** Two of them are the business of whoever sends the request. */
const headerName = /^(?!(?:host|content-length)$)[\w!#$%&'*+.^`|~-]+$/i;
/**
 * An equals sign would end the name early in an environment entry, and a null character cannot
 * stand in one.
 */
const variableName = /^[^=\0]{1,200}$/;

function checkUrl(w: Workspace, text: string): string {
  const url = URL.canParse(text) ? new URL(text) : null;
  if (url?.username || url?.password) {
    throw refuse('url', 'Do not put a login and password in the address: use headers.');
  }
  const isLocal = url?.protocol === 'http:' && /^(127\.0\.0\.1|localhost)$/.test(url.hostname);
  if (!url || !(url.protocol === 'https:' || isLocal)) {
    throw refuse('url', 'An https:// address is required (http:// only for localhost).');
  }
  if (isOwnAddress(w.settings, url)) throw refuse('url', 'This is the address of Tolva itself.');
  return text;
}

const refuse = (field: string, text: string) => new Refusal(400, 'bad_server', text, field);

/** Names with their values; `true` stands for the value that is stored. */
function readValues(input: Input, field: string, stored: Values, isName: RegExp): Values {
  // The result holds just the names that were sent: a stored one that is missing from the request
  // is dropped, and without the field nothing remains.
  const given = input.optionalRecord(field);
  const names = Object.keys(given?.fields ?? {});
  if (names.length > MAX_VALUES) throw input.bad(field, `must have at most ${MAX_VALUES} entries`);
  const entries = names.map((name) => {
    if (!isName.test(name)) throw refuse(field, `“${name}” cannot be used as a name here.`);
    // A `true` for a name that is not in `stored` gives undefined, and the user is asked to enter
    // the value again. This also happens when the caller passes an empty `stored` because the
    // address has changed.
    const value = given?.fields[name] === true ? stored[name] : given?.text(name, VALUE);
    if (value === undefined) throw valueNeeded(field, name);
    // A line break could start another header, so values of both kinds must be one line.
    if (/[\r\n\0]/.test(value)) throw refuse(field, `The value of “${name}” must be one line.`);
    return [name, value] as const;
  });
  return Object.fromEntries(entries);
}

const valueNeeded = (field: string, name: string) =>
  refuse(field, `Enter the value of “${name}” again: it was not saved for this address.`);

/**
 * Without an `oauth` part the stored app stays as it is. With one, the app is built anew from the
 * request, and only the secret can be carried over.
 */
function readOAuthApp(input: Input | undefined, stored?: OAuthApp): OAuthApp | undefined {
  if (!input) return stored;
  const isKept = input.fields.clientSecret === true;
  const clientId = input.optionalText('clientId', { max: 512 });
  const clientSecret = isKept ? stored?.clientSecret : input.optionalText('clientSecret', VALUE);
  // A secret belongs to its client ID: `true` with an ID other than the stored one is refused, as
  // is `true` when no secret was stored.
  if (isKept && (clientSecret === undefined || clientId !== stored?.clientId)) {
    throw valueNeeded('oauth', 'Client Secret');
  }
  return {
    clientId,
    clientSecret,
    scopes: input.has('scopes') ? input.texts('scopes', 32) : undefined,
    redirectUri: input.optionalText('redirectUri', { max: 2000 }),
  };
}

/**
 * Words that stand behind the command in its own field come before the separate arguments. If an
 * address was stored until now, there is nothing to restore from.
 */
function readProgram(input: Input, stored: Setup | null): ProgramSetup {
  const known = stored?.type === 'stdio' ? stored : undefined;
  const args = input.has('args') ? input.texts('args', 64) : [];
  const line = readCommandLine(input.text('command', { max: 1000 }));
  return {
    type: 'stdio',
    command: line.command,
    args: [...line.args, ...restoreArgs(args, known?.args ?? [])],
    env: readValues(input, 'env', known?.env ?? {}, variableName),
  };
}

function readAddress(w: Workspace, input: Input, stored: Setup | null): AddressSetup {
  const known = stored?.type === 'stdio' ? null : stored;
  // The address may be left out only if one is stored; a stored program does not count.
  const isSent = input.has('url') || !known;
  const sent = isSent ? input.text('url', { max: 2000 }).trim() : known.url;
  const url = checkUrl(w, restoreAddress(sent, known?.url));
  // What was saved for one server goes to no other.
  const trusted = known && new URL(known.url).origin === new URL(url).origin ? known : null;
  return {
    type: input.optionalOneOf('type', ['http', 'sse']) ?? 'http',
    url,
    headers: readValues(input, 'headers', trusted?.headers ?? {}, headerName),
    oauth: readOAuthApp(input.optionalRecord('oauth'), trusted?.oauth),
  };
}

/** How a server shall be reached. What the request leaves out or hides is taken from the stored one. */
export function readSetup(w: Workspace, input: Input, stored: Setup | null = null): Setup {
  // Asked before anything is read, since a program would run on this computer.
  if (input.has('command')) needComputer(w);
  const setup = input.has('command') ? readProgram(input, stored) : readAddress(w, input, stored);
  const values = setup.type === 'stdio' ? setup.env : setup.headers;
  const secret = setup.type === 'stdio' ? undefined : setup.oauth?.clientSecret;
  // The client secret may point to the vault just as headers and variables do, so it is checked
  // with them.
  needVaultItems(w, [...Object.values(values), ...(secret ? [secret] : [])]);
  return setup;
}
