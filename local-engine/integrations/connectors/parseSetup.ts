/*
 * Turns the fields of a request into the setup of a connected server, which is either a program to
 * start or an address to call. A `command` field selects the program, and its absence selects the
 * address. Both ways fill in hidden values from the stored setup and read their named values
 * through the same parser. Refusals made here carry the name of the field, and the finished values
 * go through `requireVaultItems` before the setup is returned.
 */
import { checkMcpServerUrl } from '../../../src/engine/keyAddresses';
import { ApiError } from '../../base/http/apiError';
import type { Input } from '../../base/http/input';
import { restoreArgs, restoreUrl } from '../../base/maskSecrets';
import type { Workspace } from '../../context';
import { requireComputerOwner } from '../../people/access';
import { parseCommandLine } from './commandLine';
import { isOwnAddress } from './guardedFetch';
import type { AddressSetup, OAuthApp, ProgramSetup, Setup } from './mcpServers';
import { requireVaultItems, type Values } from './vaultValues';

const VALUE = { max: 20_000, mayBeBlank: true };
const MAX_VALUES = 64;
/**
 * Valid names of HTTP headers, except `Host` and `Content-Length`, which the HTTP client sets
 * itself.
 */
const headerName = /^(?!(?:host|content-length)$)[\w!#$%&'*+.^`|~-]+$/i;
const variableName = /^[^=\0]{1,200}$/;

/**
 * Returns the address unchanged or throws. The comparison with the engine's own address comes
 * last, since `new URL` throws on text that it cannot parse.
 */
function checkUrl(w: Workspace, text: string): string {
  const problem = checkMcpServerUrl(text);
  if (problem === 'url-credentials') {
    throw refuse('url', 'Do not put a login and password in the address: use headers.');
  }
  if (problem) {
    throw refuse('url', 'An https:// address is required (http:// only for localhost).');
  }
  if (isOwnAddress(w.settings, new URL(text)))
    throw refuse('url', 'This is the address of Tolva itself.');
  return text;
}

const refuse = (field: string, text: string) => new ApiError(400, 'bad_server', text, field);

/**
 * Parses headers or environment variables. The value `true` keeps the stored value, which the
 * client does not know.
 */
function parseValues(input: Input, field: string, stored: Values, namePattern: RegExp): Values {
  const sent = input.optionalRecord(field);
  const names = Object.keys(sent?.fields ?? {});
  if (names.length > MAX_VALUES) throw input.bad(field, `must have at most ${MAX_VALUES} entries`);
  const entries = names.map((name) => {
    if (!namePattern.test(name)) throw refuse(field, `“${name}” cannot be used as a name here.`);
    // `true` for a name without a stored value gives undefined, so the user is asked to enter it
    // again. The check is for undefined, so a blank stored value still counts as one.
    const value = sent?.fields[name] === true ? stored[name] : sent?.text(name, VALUE);
    if (value === undefined) throw missingValue(field, name);
    // Stored values pass through here too. A line break would end a header early, and an
    // environment variable cannot contain a NUL.
    if (/[\r\n\0]/.test(value)) throw refuse(field, `The value of “${name}” must be one line.`);
    return [name, value] as const;
  });
  return Object.fromEntries(entries);
}

const missingValue = (field: string, name: string) =>
  refuse(field, `Enter the value of “${name}” again: it was not saved for this address.`);

function parseOAuthApp(input: Input | undefined, stored?: OAuthApp): OAuthApp | undefined {
  // Without `oauth` in the request the stored app stays as it is. Otherwise the app is replaced as
  // a whole: scopes that are left out become undefined and are not taken from the stored app.
  if (!input) return stored;
  const isUnchanged = input.fields.clientSecret === true;
  const clientId = input.optionalText('clientId', { max: 512 });
  const clientSecret = isUnchanged
    ? stored?.clientSecret
    : input.optionalText('clientSecret', VALUE);
  // A secret belongs to its client ID. If the stored ID is `a` and the request sends `b` with
  // `true` as the secret, the old secret must not be paired with the new ID.
  if (isUnchanged && (clientSecret === undefined || clientId !== stored?.clientId)) {
    throw missingValue('oauth', 'Client Secret');
  }
  return {
    clientId,
    clientSecret,
    scopes: input.has('scopes') ? input.texts('scopes', 32) : undefined,
    redirectUri: input.optionalText('redirectUri', { max: 2000 }),
  };
}

function parseProgram(input: Input, stored: Setup | null): ProgramSetup {
  const storedProgram = stored?.type === 'stdio' ? stored : undefined;
  const args = input.has('args') ? input.texts('args', 64) : [];
  const commandLine = parseCommandLine(input.text('command', { max: 1000 }));
  // Arguments written in the command line come before those of the `args` field.
  return {
    type: 'stdio',
    command: commandLine.command,
    args: [...commandLine.args, ...restoreArgs(args, storedProgram?.args ?? [])],
    env: parseValues(input, 'env', storedProgram?.env ?? {}, variableName),
  };
}

function parseAddress(w: Workspace, input: Input, stored: Setup | null): AddressSetup {
  const storedAddress = stored?.type === 'stdio' ? null : stored;
  // A stored program counts as no stored address, so a change from a program to an address has to
  // send `url`.
  const isSent = input.has('url') || !storedAddress;
  const sent = isSent ? input.text('url', { max: 2000 }).trim() : storedAddress.url;
  // The hidden parts are restored first, so that the check sees the address that will really be
  // used.
  const url = checkUrl(w, restoreUrl(sent, storedAddress?.url));
  // Saved values are only reused for the same origin, so that they are not sent to another
  // server.
  const trusted =
    storedAddress && new URL(storedAddress.url).origin === new URL(url).origin
      ? storedAddress
      : null;
  // A new path on the same origin keeps the stored values. Another host or port is another origin:
  // a header sent as `true` is then refused as missing, and an omitted `oauth` leaves the setup
  // without an app.
  return {
    type: input.optionalOneOf('type', ['http', 'sse']) ?? 'http',
    url,
    headers: parseValues(input, 'headers', trusted?.headers ?? {}, headerName),
    oauth: parseOAuthApp(input.optionalRecord('oauth'), trusted?.oauth),
  };
}

/**
 * Parses the setup of a server from a request. Values that the request leaves out or hides are
 * taken from `stored`.
 */
export function parseSetup(w: Workspace, input: Input, stored: Setup | null = null): Setup {
  // This check must come before any parsing of the program, because such a setup decides what is
  // run on the computer. If a request has both `command` and `url`, the program wins.
  if (input.has('command')) requireComputerOwner(w);
  const setup = input.has('command') ? parseProgram(input, stored) : parseAddress(w, input, stored);
  const values = setup.type === 'stdio' ? setup.env : setup.headers;
  const secret = setup.type === 'stdio' ? undefined : setup.oauth?.clientSecret;
  // Covers the variables or headers and the client secret, but not the arguments or the address. A
  // missing or empty client secret is left out.
  requireVaultItems(w, [...Object.values(values), ...(secret ? [secret] : [])]);
  return setup;
}
