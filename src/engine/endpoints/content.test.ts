/*
 * Checks the library, skills, inbox, mail, GitHub, backup and team endpoints against a stubbed
 * fetch. A test first sets the replies with stubFetch, then calls an endpoint through one shared
 * client. It then compares either the recorded requests or the records that the endpoint made from
 * the reply. The stub has to be in place before the call. The replies mix valid entries with
 * broken ones, so the expected lists also show what gets dropped.
 */
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getBackupJob, restoreBackup, startBackup, uploadBackup } from './backup';
import { getGithub, githubToken, startGithub } from './github';
import { getInbox, markInbox } from './inbox';
import { getAllLibrary, getLibrary } from './library';
import { addEmailAccount, repairEmailOutgoing, testEmail } from './mail';
import { getSkills, setSkillEnabled } from './skills';
import { exportTeamBackup, getPublishedApps, getTeamMap } from './team';

const api = new EngineClient();

describe('requests to the engine', () => {
  // A row holds the call, the expected method and path, and the expected body if there is one. The
  // calls are wrapped in functions because the table is built before any test runs, when no stub
  // exists yet. The IDs contain slashes, spaces, "+" or "@" to show that they are encoded as one
  // path segment.
  it.each<[() => Promise<unknown>, string, unknown?]>([
    [() => getAllLibrary(api), 'GET /api/tolva-library/all?includeHidden=0&limit=200'],
    [() => getAllLibrary(api, 'b'), 'GET /api/tolva-library/all?includeHidden=0&limit=200&botId=b'],
    [() => getSkills(api, 'b', 't 1'), 'GET /api/bots/b/skills?threadId=t%201'],
    [
      () => setSkillEnabled(api, 'b', 'my/skill', false),
      'PATCH /api/bots/b/skills/my%2Fskill',
      { enabled: false },
    ],
    [
      () => setSkillEnabled(api, 'b', 's', true, 't'),
      'PATCH /api/bots/b/skills/s?threadId=t',
      { enabled: true, threadId: 't' },
    ],
    [() => markInbox(api, 'i/1', 'unread'), 'POST /api/inbox/i%2F1/unread', {}],
    [() => testEmail(api, 'a+b@c.d'), 'POST /api/email/accounts/a%2Bb%40c.d/test', {}],
    [
      () => repairEmailOutgoing(api, 'a+b@c.d', { smtpHost: 'x' }),
      'POST /api/email/accounts/a%2Bb%40c.d/outgoing',
      { smtpHost: 'x' },
    ],
    [() => getGithub(api, true), 'GET /api/github/sign-in?check=1'],
    [() => githubToken(api, 'g'), 'POST /api/github/sign-in/token', { token: 'g' }],
    [
      () => restoreBackup(api, 'u'),
      'POST /api/workspace-backup/restore',
      { id: 'u', confirmation: 'RESTORE' },
    ],
    [
      () => exportTeamBackup(api),
      'POST /api/teams/export',
      { format: 'backup', name: 'Tolva Team' },
    ],
  ])('sends the expected request: %s', async (call, line, body) => {
    const sent = stubFetch({});
    await call();
    // A request without a method counts as GET, as it does for fetch. Comparing the whole list
    // also proves that the call sends exactly one request.
    expect(sent.map(({ init, path }) => `${init.method ?? 'GET'} ${path}`)).toEqual([line]);
    // Rows without a third value expect undefined here, so those requests must have no body.
    expect(sent[0]?.body).toEqual(body);
  });

  it('uploads a backup as raw bytes', async () => {
    const archive = new Blob(['zip']);
    const sent = stubFetch({ body: { id: 'u' } });
    expect(await uploadBackup(api, archive)).toEqual({ id: 'u' });
    // Compares identity: the very same Blob has to reach fetch, not a copy or JSON text.
    expect(sent[0]?.body).toBe(archive);
    expect(sent[0]?.headers.get('content-type')).toBe('application/octet-stream');
  });
});

describe('the library', () => {
  it('lists pages and files with their original paths', async () => {
    // The double space has to survive, because the path is also part of the item ID.
    const path = '/home/KovaBot/composio  data/report.pdf';
    stubFetch({
      body: {
        pages: [{ url: 'https://a.example', messageId: 'm' }, { name: 'neither path nor address' }],
        files: [
          {
            messageId: 'm',
            threadId: 't',
            at: 5,
            attachments: [
              { path, name: 'report.pdf' },
              { path: '/a.png', kind: 'image', mime: 'image/png' },
            ],
            links: ['/out/list.csv', 7],
          },
        ],
        folderFiles: [{ path: '/a/b.txt', bytes: 3 }],
      },
    });
    const library = await getLibrary(api, 'b');
    // The second page has neither path nor address and is dropped. The first has no name and
    // becomes "Asset". Its address gains a trailing slash, and the ID joins the message ID and
    // that address.
    expect(library.pages).toMatchObject([
      { id: 'm:https://a.example/', name: 'Asset', path: '', kind: 'page' },
    ]);
    // Attachments come first, then links. Both take the thread and time of their entry, and an
    // item without a name gets the last part of its path, so "/out/list.csv" becomes "list.csv".
    expect(library.files).toMatchObject([
      { id: `m:${path}`, path, name: 'report.pdf', kind: 'file', modifiedAt: 5 },
      { path: '/a.png', name: 'a.png', kind: 'image', mime: 'image/png' },
      { path: '/out/list.csv', name: 'list.csv', kind: 'file', threadId: 't' },
    ]);
    // Two attachments and one text link make three. The number 7 among the links is not counted.
    expect(library.files).toHaveLength(3);
    expect(library.folderFiles).toMatchObject([{ name: 'b.txt', bytes: 3 }]);
  });

  it('lists the items of all bots with their bot and date', async () => {
    const item = { path: '/a', botId: 'b', botName: 'Bo' };
    stubFetch({
      body: {
        apps: [
          { ...item, modifiedAt: '2026-01-02T00:00:00Z' },
          { ...item, at: 'soon' },
        ],
      },
    });
    const [dated, undated] = (await getAllLibrary(api)).apps;
    // These items have no message ID, so the ID starts with the bot ID instead. The ISO date
    // becomes milliseconds.
    expect(dated).toMatchObject({ id: 'b:/a', botName: 'Bo', modifiedAt: Date.UTC(2026, 0, 2) });
    // "soon" is not a date. It has to give undefined, not NaN.
    expect(undated?.modifiedAt).toBeUndefined();
  });
});

it('lists the own, staged and enabled shared skills of a bot', async () => {
  // A library skill is listed if it is enabled and either assigned to the bot or meant for every
  // bot. So "off" is left out although it is assigned, and "other" although it is enabled. The
  // skill that is both the bot's own and in the library appears once, as its own.
  stubFetch({
    body: {
      skills: [{ name: 'composio  mail', enabled: true, review: ['Reads mail', 4, ''] }],
      staged: [{ name: 'new' }, {}],
      assignedSkills: ['given', 'off', 'composio  mail'],
      library: [
        { name: 'given', enabled: true },
        { name: 'help', enabled: true, everyBot: true },
        { name: 'off', enabled: false },
        { name: 'other', enabled: true },
        { name: 'composio  mail', enabled: true },
      ],
    },
  });
  const skills = await getSkills(api, 'b');
  // The order is own, staged, shared. The staged entry without a name is dropped, and of the
  // review notes only the text that is not empty remains.
  expect(skills).toMatchObject([
    { name: 'composio  mail', enabled: true, warnings: ['Reads mail'] },
    { name: 'new', enabled: false, staged: true },
    { name: 'given', shared: true },
    { name: 'help', shared: true },
  ]);
  expect(skills[0]?.staged).toBeUndefined();
});

describe('the inbox', () => {
  // The first row has an origin, so its message gets the ID "m" from there and not the row ID "i".
  // The origin lacks a thread, which is filled in from the row.
  it('converts a card to its chat message, with the ID of that message', async () => {
    const link = 'https://app.composio.dev/login';
    stubFetch({
      body: {
        rows: [
          {
            id: 'i',
            threadId: 't',
            origin: { botId: 'b', messageId: 'm' },
            card: { title: 'Sign in', subtitle: link, options: ['Yes'] },
            createdAt: 9,
            unread: false,
            tab: 'archive',
          },
          { id: 'j', from: { name: 'Bo' }, text: 'Done', unread: true, tab: 'done' },
          { text: 'no id' },
        ],
      },
    });
    const [card, text, ...rest] = await getInbox(api);
    // Nothing may follow the two items, which proves that the row without an ID is dropped.
    expect(rest).toEqual([]);
    expect(card).toMatchObject({
      kind: 'message',
      title: 'Sign in',
      text: link,
      at: 9,
      read: true,
      done: false,
      origin: { botId: 'b', threadId: 't', messageId: 'm' },
      message: { id: 'm', kind: 'card', role: 'bot', at: 9, card: { options: ['Yes'] } },
    });
    // Without an origin, the message falls back to the row ID "j", and the sender's name serves as
    // the title. Only the tab "done" marks an item as done; "archive" above does not.
    expect(text).toMatchObject({ title: 'Bo', read: false, done: true, message: { id: 'j' } });
    expect(text?.origin).toBeUndefined();
  });
});

describe('mail and GitHub', () => {
  it.each([
    [{ ok: false, error: 'Wrong password' }, 'Wrong password'],
    [{ ok: false }, 'The engine could not connect mail. Check the app password and servers.'],
  ])(
    'reject when a mail response has status 200 but reports a failure: %j',
    async (body, message) => {
      stubFetch({ body });
      // The error has status 400 although the HTTP status was 200, so callers can treat it like
      // any refused request. Without an error text in the reply, a general message is used.
      const refusal = { message, status: 400, code: 'email_connection_failed' };
      await expect(addEmailAccount(api, {})).rejects.toMatchObject(refusal);
      await expect(testEmail(api, 'a@b.c')).rejects.toMatchObject(refusal);
    },
  );

  it('read a running GitHub sign-in from either response format', async () => {
    stubFetch({
      body: {
        state: 'signing-in',
        device: { userCode: 'AB  CD', verificationUri: 'https://g.example/device' },
      },
    });
    // Here the code and address are nested in "device". They come out as flat fields.
    expect(await getGithub(api)).toEqual({
      state: 'signing-in',
      connected: false,
      installing: true,
      userCode: 'AB  CD',
      verificationUrl: 'https://g.example/device',
    });
    // In this format the fields are at the top level and no state is given, yet the result is
    // still "signing-in". The "data:" address is left out of the result.
    stubFetch({ body: { userCode: 'X', verificationUrl: 'data:text/html,x' } });
    expect(await startGithub(api)).toEqual({
      state: 'signing-in',
      connected: false,
      installing: true,
      userCode: 'X',
    });
  });
});

it('reports a backup as ready only in the state "ready"', async () => {
  // Any state but "ready" has to read as running, also a missing one. Otherwise a caller could ask
  // for an archive that is not finished.
  for (const [sent, state] of [
    ['queued', 'running'],
    ['ready', 'ready'],
    [undefined, 'running'],
  ]) {
    stubFetch({ body: { state: sent, id: 'a' } });
    expect(await startBackup(api, 'j', 'password')).toMatchObject({ state, id: 'a' });
    expect(await getBackupJob(api, 'j')).toMatchObject({ state });
  }
});

it('labels queued team work, and drops published apps without a web address', async () => {
  // The label comes from the title, then the label, then the default "Queued". Entries without an
  // ID get one from their position counted from 0, so the second becomes "queued:1".
  stubFetch({ body: { queued: [{ id: 'a', title: 'A' }, { label: 'B' }, { botId: 'b' }] } });
  expect((await getTeamMap(api)).queued).toMatchObject([
    { id: 'a', label: 'A' },
    { id: 'queued:1', label: 'B' },
    { id: 'queued:2', label: 'Queued', botId: 'b' },
  ]);
  // Both apps share an ID and differ only in the address, so the address alone decides that the
  // second is dropped.
  const apps = ['https://a.example', 'file:///etc/passwd'].map((url) => ({ id: 'a', url }));
  stubFetch({ body: { apps } });
  expect(await getPublishedApps(api)).toMatchObject([
    { id: 'a', url: 'https://a.example/', name: 'Published app' },
  ]);
});
