/*
 * Replaces probable secrets in imported data with markers and counts them by scope and kind. A
 * document's old report is set aside, the rest is walked recursively with one new counter, and
 * both reports are then merged. During the walk, the name of a key decides first; strings that it
 * does not settle go through the ordered text patterns. Whole-string markers are recognised and
 * passed on, so that they are not counted twice. Objects and arrays are rebuilt, so the input
 * stays unchanged.
 */
import { recordsOf } from './fields';
import type { MigrationDocument } from './migrationDocument';
import { isSecretKeyName, isSecretSettingName, secretKindOfKey, snakeKeyName } from './secretNames';
import { isVariable, SECRET_TEXT_PATTERNS } from './secretPatterns';

/**
 * The type and the keys of `by_kind` both come from this list, so a new kind appears in reports
 * without further changes.
 */
export const SECRET_KINDS = [
  'api_key',
  'jwt',
  'private_key',
  'oauth_token',
  'cookie',
  'password',
  'webhook_secret',
  'generic_credential',
] as const;
export type SecretKind = (typeof SECRET_KINDS)[number];
/** The part of an import in which a secret was found. */
export type SecretScope = 'profile' | 'history' | 'memory' | 'skill' | 'connection';

/**
 * `by_kind` has an entry for each kind, with 0 if nothing was found. `samples` has one entry for
 * each pair of scope and kind that occurred.
 */
export interface RedactionReport {
  total_redacted: number;
  by_kind: Record<SecretKind, number>;
  samples: { scope: SecretScope; kind: SecretKind; count: number }[];
  import_preserved_pct: 100;
}

export const redactionMarker = (kind: SecretKind): string => `[REDACTED_SECRET:${kind}]`;
/**
 * Kinds have to consist of small letters and underscores, or their markers would be redacted and
 * counted again. The anchors exclude longer texts that merely contain a marker.
 */
export const isRedactionMarker = (text: string): boolean =>
  /^\[REDACTED_SECRET:[a-z_]+\]$/.test(text);

/**
 * Matches "config/.env.local" and "certs/server.PEM", but not "my-credentials.json", because fixed
 * names have to start the text or follow a slash.
 */
const secretFile =
  /(?:^|\/)(?:\.env(?:\..*)?|id_(?:rsa|ed25519|ecdsa|dsa)(?:\.pub)?|credentials\.json|cookies\.sqlite|[^/]*\.(?:pem|p12|pfx|key|keystore|jks))$/i;
/** True for files that contain keys. They are never imported. */
export const isSecretFileName = (name: string): boolean => secretFile.test(name);

export interface RedactionCounter {
  add(scope: SecretScope, kind: SecretKind, count?: number): void;
  report(): RedactionReport;
}

export function createRedactionCounter(): RedactionCounter {
  const samples = new Map<string, RedactionReport['samples'][number]>();
  return {
    add(scope, kind, count = 1) {
      // Without this, merging a sample with the count 0 would create an empty entry.
      if (count <= 0) return;
      const key = `${scope} ${kind}`;
      const sample = samples.get(key);
      if (sample) sample.count += count;
      else samples.set(key, { scope, kind, count });
    },
    report() {
      // Copies the samples, so that a later `add` does not change a report that was already
      // returned.
      const counts = [...samples.values()].map((sample) => ({ ...sample }));
      const sum = (kind?: SecretKind) =>
        counts.reduce((all, one) => all + (!kind || one.kind === kind ? one.count : 0), 0);
      return {
        total_redacted: sum(),
        by_kind: Object.fromEntries(
          SECRET_KINDS.map((kind) => [kind, sum(kind)]),
        ) as RedactionReport['by_kind'],
        samples: counts,
        import_preserved_pct: 100,
      };
    },
  };
}

export function redactSecretText(
  text: string,
  scope: SecretScope,
  counter: RedactionCounter,
): string {
  let redacted = text;
  for (const { kind, shape, needs, isNamed } of SECRET_TEXT_PATTERNS) {
    // Tests the text as the previous patterns left it. `needs` must not have the g flag, with
    // which `test` would remember its position between texts.
    if (needs && !needs.test(redacted)) continue;
    redacted = redacted.replace(shape, (match, ...groups) => {
      // If the shape has no capture group, `groups[0]` is the offset of the match, a number, and
      // nothing is kept.
      const kept = typeof groups[0] === 'string' ? groups[0] : '';
      // Only named patterns have the name in `groups[1]`. "LOG_LEVEL=debug" stays because of its
      // name, and "DB_PASSWORD=$OTHER_PASS" because its value is a variable.
      const isOpen = () => !isSecretSettingName(groups[1]) || isVariable(match.slice(kept.length));
      if (isNamed && isOpen()) return match;
      counter.add(scope, kind);
      // The Bearer pattern captures the white space separately from the word, so it is lost here
      // and one space is put back.
      return `${kept}${kind === 'oauth_token' ? ' ' : ''}${redactionMarker(kind)}`;
    });
  }
  return redacted;
}

/** Returns the URL without credentials, query and fragment. */
export function stripUrlSecrets(text: string): string {
  const trimmed = text.trim();
  const url = URL.canParse(trimmed) ? new URL(trimmed) : null;
  // `host` contains the port but no user name or password. It is empty for schemes without a host,
  // which are handled as plain text below.
  if (url?.host) return `${url.protocol}//${url.host}${url.pathname}`;
  return trimmed.replace(/[?#].*$/s, '').replace(/(:\/\/)[^/@]*@/, '$1');
}

const prototypeKeys = new Set(['__proto__', 'constructor', 'prototype']);
const connectionKeys = new Set(['apps', 'plugins', 'integrations', 'connections', 'mcp_servers']);
const headerKeys = new Set(['headers', 'env', 'environment']);
/**
 * Expects a snake-case name: serverUrl has to arrive as "server_url".
 */
const isAddressKey = (key: string) => /(?:^|_)(?:url|uri|endpoint)$|^href$/.test(key);
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Returns a copy of the value in which all probable secrets are replaced by markers. */
export function redactImportSecrets<Value>(
  value: Value,
  scope: SecretScope,
  counter: RedactionCounter,
  inConnection = false,
): Value {
  // Handles a value whose key is already dealt with. Array items inherit `inside`; numbers,
  // booleans and null are returned as they are.
  const redact = (one: unknown, inside: boolean): unknown => {
    if (typeof one === 'string') {
      return isRedactionMarker(one) ? one : redactSecretText(one, scope, counter);
    }
    if (Array.isArray(one)) return one.map((item) => redact(item, inside));
    if (!isObject(one)) return one;
    const entries = Object.entries(one).filter(([key]) => !prototypeKeys.has(key));
    return Object.fromEntries(
      entries.map(([key, content]) => [key, redactEntry(key, content, inside)]),
    );
  };
  const mark = (kind: SecretKind, inside: boolean): string => {
    counter.add(inside ? 'connection' : scope, kind);
    return redactionMarker(kind);
  };
  // The order of the checks matters. In a connection, "auth_url" also counts as a secret name, but
  // the address check comes first and keeps its host and path.
  const redactEntry = (key: string, content: unknown, inside: boolean): unknown => {
    if (inside && headerKeys.has(key) && isObject(content)) {
      const names = Object.entries(content).filter(([name]) => !prototypeKeys.has(name));
      return Object.fromEntries(
        names.map(([name, held]) => {
          // Names stay visible, while each value that is not empty is marked, whatever its name.
          // Empty ones are not counted.
          if (held === '' || held == null) return [name, ''];
          const isMarked = typeof held === 'string' && isRedactionMarker(held);
          return [name, isMarked ? held : mark('generic_credential', true)];
        }),
      );
    }
    if (inside && typeof content === 'string' && isAddressKey(snakeKeyName(key))) {
      const address = stripUrlSecrets(content);
      // `stripUrlSecrets` trims as well, so spaces around an address do not count as a secret.
      if (address !== content.trim()) counter.add('connection', 'generic_credential');
      return redactSecretText(address, 'connection', counter);
    }
    const isMarked = typeof content === 'string' && isRedactionMarker(content);
    // An object or array under such a key is replaced as a whole and counted once.
    if (isSecretKeyName(key) && content != null && content !== '' && !isMarked) {
      return mark(secretKindOfKey(key), inside);
    }
    // Once set, `inside` stays true for everything below, at any depth.
    return redact(content, inside || connectionKeys.has(key));
  };
  return redact(value, inConnection) as Value;
}

export function redactImportValue<Value>(value: Value, scope: SecretScope = 'profile') {
  const counter = createRedactionCounter();
  const redacted = redactImportSecrets(value, scope, counter);
  return { value: redacted, report: counter.report() };
}

export function mergeRedactionReports(
  ...reports: (RedactionReport | null | undefined)[]
): RedactionReport {
  const counter = createRedactionCounter();
  for (const report of reports) {
    const samples = recordsOf(report?.samples) as unknown as RedactionReport['samples'];
    // Only the samples are read; the totals are calculated anew. Counts of 2 and 3 for the same
    // scope and kind become one sample with 5.
    for (const { scope, kind, count } of samples) counter.add(scope, kind, count);
  }
  return counter.report();
}

/** Safe to repeat: markers stay unchanged and are not counted again. */
export function redactMigrationDocument(
  document: MigrationDocument,
  scope: SecretScope = 'history',
): MigrationDocument {
  // The old report must not be redacted: its keys, such as "api_key" and "password", are secret
  // names, so their counts would turn into markers.
  const { redaction_report, ...rest } = document;
  const { value, report } = redactImportValue(rest, scope);
  return { ...value, redaction_report: mergeRedactionReports(redaction_report, report) };
}
