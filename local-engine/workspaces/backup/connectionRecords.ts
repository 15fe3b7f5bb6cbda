/*
 * Maps each kind of stored record to a function that reads its fields through an `Input`, and
 * picks a check for the decrypted value of a vault entry. The functions in the table return no
 * result: a record passes when its check returns. Where a check decides for itself, it either
 * throws what `bad` gives, which ends the check, or calls `correct` and goes on to the next field.
 * Some checks also write into `fields`, so a record can differ after its check.
 */
import {
  signInMethods,
  validateServerForm,
} from '../../../src/engine/computers/validateServerForm';
import type { Input } from '../../base/http/input';
import { isTextLine } from '../../base/texts/translatableText';
import { readLogin } from '../vault/login';

/**
 * Goes through the models one by one. A model may lack a price, but one that is there needs three
 * or more parts, none below zero.
 */
function checkModels(provider: Input): void {
  for (const model of provider.records('models')) {
    model.text('id');
    model.optionalText('label');
    model.optionalNumber('contextWindow');
    model.texts('lacks');
    const price = model.fields.price;
    // `Number` turns a word into NaN, and NaN >= 0 is false, so ["a", 1, 2] fails like [1, -2, 0].
    // [3, 15] fails on its length, and [3, 15, 0] passes.
    const isPrice =
      Array.isArray(price) && price.length >= 3 && price.every((part) => Number(part) >= 0);
    if (model.has('price') && !isPrice) model.correct('price', 'must be a price', undefined);
  }
}

/**
 * Checks what the engine has stored about outside services and about its own work. People cannot
 * write these records themselves, except in a backup.
 */
export const connectionRecords: Record<string, (record: Input) => void> = {
  providers(provider) {
    for (const field of ['name', 'problem']) provider.optionalText(field);
    const url = provider.optionalText('url');
    // A missing or empty address is left alone. A relative one such as "api/v1" cannot be parsed
    // without a base and is corrected, not refused.
    if (url && !URL.canParse(url)) provider.correct('url', 'must be an address', undefined);
    provider.optionalTime('listedAt');
    provider.texts('chosen');
    checkModels(provider);
    const headers = provider.optionalRecord('headers');
    for (const header of headers?.records('rows') ?? []) header.text('name');
    const measured = provider.optionalRecord('measured');
    // The keys of `measured` are model names, so they are taken from the record itself. Without
    // `measured` the loop has nothing to do.
    for (const model of Object.keys(measured?.fields ?? {})) {
      measured?.record(model).optionalNumber('scale');
      measured?.record(model).optionalTime('until');
      for (const field of ['lacks', 'files', 'suspects']) measured?.record(model).texts(field);
    }
  },
  mcpServers(server) {
    server.flag('enabled');
    server.optionalText('problem');
    server.optionalTime('askedAt');
    server.texts('neededScopes');
    for (const tool of server.records('tools')) {
      tool.text('name');
      tool.text('description');
      tool.record('inputSchema');
      tool.flag('isReading');
    }
  },
  mailAccounts(mailbox) {
    mailbox.optionalText('error');
    const servers = mailbox.optionalRecord('servers');
    // The servers may be missing as a whole, but once the record is there, both kinds need a host
    // and a port.
    for (const kind of servers ? ['imap', 'smtp'] : []) {
      servers?.record(kind).text('host');
      servers?.record(kind).number('port', 1, 65_535);
    }
  },
  githubSignIns(signIn) {
    signIn.text('state');
    for (const field of ['endsAt', 'askAt']) signIn.optionalTime(field);
  },
  mutations(mutation) {
    for (const field of ['serviceId', 'endpointId', 'method', 'url']) mutation.text(field);
    if (mutation.has('note') && !isTextLine(mutation.fields.note))
      throw mutation.bad('note', 'must be a text');
  },
  sshServers(server) {
    // The form check takes texts, so a missing field becomes '' and the port is turned back into a
    // text below.
    const text = (field: string) => server.optionalText(field) ?? '';
    const { payload } = validateServerForm({
      label: text('label'),
      host: text('host'),
      port: String(server.number('port')),
      username: text('username'),
      authType: server.oneOf('authType', signInMethods),
      keyPath: text('keyPath'),
      sshAlias: text('sshAlias'),
    });
    // Only the presence of a payload counts. The record keeps its own fields, and a refused form
    // is reported under `host`.
    if (!payload) throw server.bad('host', 'must be a server');
    server.text('status');
    for (const field of ['lastCheckedAt', 'archivedAt']) server.optionalTime(field);
    const key = server.optionalRecord('hostKey');
    key?.text('fingerprint');
  },
  linkedMacs(mac) {
    mac.text('deviceId');
    mac.text('label');
    mac.optionalTime('lastSeenAt');
  },
  workPlaces(place) {
    place.text('mode');
    place.optionalText('computerId');
  },
  computerSteps(step) {
    step.text('summary');
    step.optionalTime('at');
  },
  decisions(decision) {
    decision.optionalTime('at');
  },
  jobs(job) {
    for (const field of ['id', 'botId', 'botName', 'threadId', 'status']) job.text(field);
    for (const field of ['createdAt', 'finishedAt']) job.optionalTime(field);
  },
  runs(run) {
    for (const field of ['id', 'routineId', 'botId', 'status']) run.text(field);
    for (const field of ['scheduledFor', 'startedAt', 'finishedAt']) run.optionalTime(field);
    for (const field of ['threadId', 'routineName', 'output', 'error']) run.optionalText(field);
    run.optionalNumber('leftOut');
    const { attention } = run.fields;
    if (run.has('attention') && !isTextLine(attention))
      throw run.bad('attention', 'must be a text');
  },
  movedBots(bot) {
    for (const field of ['folder', 'folderId', 'sourceId', 'stage']) bot.text(field);
    // The list that `texts` returns replaces the stored one, as for the two fields below.
    bot.fields.waiting = bot.texts('waiting');
    for (const field of ['syncedAt', 'activatedAt']) bot.optionalTime(field);
    for (const field of ['links', 'vaultItems']) bot.fields[field] = bot.texts(field);
    const lastMove = bot.optionalRecord('lastMove');
    lastMove?.text('id');
    lastMove?.number('savedCards');
  },
};

/**
 * For records with free names, such as variables or headers: any name is accepted, but each value
 * has to pass `text`. An empty record passes.
 */
function checkTexts(record: Input): void {
  for (const name of Object.keys(record.fields)) record.text(name);
}

/** Checks how an MCP server is reached. */
function checkServerSetup(setup: Input): void {
  // A "stdio" server is started by a command, so the check ends before the address and the
  // headers. Every other type needs an address that can be parsed.
  if (setup.text('type') === 'stdio') {
    setup.text('command');
    setup.fields.args = setup.texts('args');
    checkTexts(setup.record('env'));
    return;
  }
  if (!URL.canParse(setup.text('url'))) throw setup.bad('url', 'must be an address');
  checkTexts(setup.record('headers'));
  const app = setup.optionalRecord('oauth');
  for (const field of ['clientId', 'clientSecret', 'redirectUri']) app?.optionalText(field);
  app?.texts('scopes');
}

/** Checks the decrypted value of a vault entry, if it is more than a text. */
export const findValueCheck = (kind: string, name: string): ((value: Input) => void) | null => {
  if (kind === 'login') return readLogin;
  // Entries of this kind whose name does not end in ".setup" get a check that does nothing, not
  // null, because null stands for a plain text.
  if (kind === 'mcp') return name.endsWith('.setup') ? checkServerSetup : () => {};
  if (kind !== 'desktop') return null;
  return (desktop) => {
    desktop.text('host');
    desktop.number('port', 1, 65_535);
    desktop.optionalText('password');
  };
};
