/*
 * Checks that new e-mails and GitHub events start a bot, each event once and in order, also when a
 * server is slow, down or refuses the sign-in. A small HTTP server plays GitHub and TestMailServer
 * plays the mailboxes; the tests change what these hold and then call checkApps instead of waiting
 * for the engine's own poll. Connecting an app comes before creating its trigger, and news is
 * added after that, because a trigger ignores what was there before it. The results are read from
 * the runs and from the file attached to each run's first message.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { scaleTimeout } from '../base/scaleTimeout';
import { pollTriggers } from '../bot/routineRuns/watchApps';
import { workspaceOf } from '../context';
import { TestMailServer } from '../integrations/mail/testMailServer';
import { TestEngine } from '../testEngine';
import type { Run } from '../workspaces/routines/routines';
import { changeSecret, listSecrets } from '../workspaces/vault/secrets';

/**
 * Answers by path: a list is served as JSON, a number becomes the HTTP status. Paths without an
 * entry get a user object.
 */
let githubResponses: Record<string, object[] | number>;
let github: Server;
let mail: TestMailServer;
let tolva: TestEngine;

beforeEach(async () => {
  githubResponses = { '/notifications': [], '/issues': [] };
  github = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://github');
    const answer = githubResponses[pathname] ?? { login: 'anna' };
    // Without both parameters this is 0, and the whole list is served. The slice below counts on
    // 50 per page: page 2 gives end 100 and the entries 50 to 99.
    const end = Number(searchParams.get('page')) * Number(searchParams.get('per_page'));
    const page = Array.isArray(answer) && end ? answer.slice(end - 50, end) : answer;
    response.writeHead(typeof answer === 'number' ? answer : 200).end(JSON.stringify(page));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens; the
  // engine needs it at its start.
  await new Promise<void>((resolve) => github.listen(0, '127.0.0.1', resolve));
  mail = new TestMailServer('open sesame');
  await mail.start();
  const playedAt = `http://127.0.0.1:${(github.address() as AddressInfo).port}`;
  tolva = await TestEngine.start({ github: { clientId: 'tolva', testUrl: playedAt } });
});
afterEach(async () => {
  mail.stop();
  // Connections kept alive would otherwise hold the server open after close.
  github.closeAllConnections();
  github.close();
  await tolva.remove();
});

const connectGithub = () => tolva.call('POST', '/api/github/sign-in/token', { token: 'gho_1' });
const host = '127.0.0.1';
const connectMail = (address = 'anna@example.org', { imap, smtp } = mail.ports) =>
  tolva.call('POST', '/api/email/accounts', {
    ...{ address, password: 'open sesame' },
    ...{ imapHost: host, imapPort: imap, smtpHost: host, smtpPort: smtp },
  });

interface Trigger {
  id: string;
  problem: string;
}
async function create(app: string, event: string) {
  const { id: botId } = await tolva.mainBot();
  const body = { botId, name: 'Watch', prompt: 'hello', app, event };
  const answer = await tolva.call<{ trigger: Trigger }>('POST', '/api/app-triggers', body);
  // When the request is refused there is no trigger, and spreading undefined leaves just the
  // status.
  return { status: answer.status, ...answer.body.trigger };
}
const change = (id: string, enabled: boolean) =>
  tolva.call('PATCH', `/api/app-triggers/${id}`, { enabled });
const trigger = async () =>
  (await tolva.call<{ triggers: Trigger[] }>('GET', '/api/app-triggers')).body.triggers[0];
/**
 * The newest run comes first, which is why readers that care about order reverse the list.
 */
const listRuns = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;

async function readEventFile(run?: Run): Promise<string> {
  const [question] = await tolva.messages(run?.threadId);
  // The events travel as the first attachment of the message that opens the run's thread.
  const file = { path: question?.attachments?.[0]?.path };
  const path = `/api/threads/${run?.threadId}/messages/${question?.id}/file`;
  return (await tolva.call<string>('POST', path, file)).body;
}

const checkApps = () => pollTriggers(tolva.engine);

/** Returns the numbers of the events that the bot has received, for each run. */
async function readEventNumbers(): Promise<number[][]> {
  const files = await Promise.all((await listRuns()).reverse().map(readEventFile));
  return files.map((file) =>
    [...file.matchAll(/^(?:anna@example\.org\/|undefined#)(\d+)/gm)].map(([, id]) => Number(id)),
  );
}

test('new e-mails start the bot in one run, e-mails from before the trigger do not', async () => {
  await connectMail();
  const { id } = await create('email', 'new_email');
  await checkApps();
  expect(await listRuns()).toEqual([]);

  // The mailbox starts with one message, number 7, so a count of 3 adds the numbers 8 and 9.
  mail.messageCount = 3;
  await checkApps();
  // The second check finds nothing new and must not start another run.
  await checkApps();
  expect(await listRuns()).toHaveLength(1);
  const news = await readEventFile((await listRuns())[0]);
  expect(news.match(/anna@example\.org\/\d+/g)).toEqual([
    'anna@example.org/8',
    'anna@example.org/9',
  ]);
  expect(news).toContain('Subject: The beans\n\nThey are grün.');

  await change(id, false);
  // This message arrives while the trigger is off. Switching it on again starts from the present
  // state, so the message is passed over.
  mail.messageCount = 4;
  await change(id, true);
  await checkApps();
  expect(await listRuns()).toHaveLength(1);
});

test('an unreachable mailbox does not block the trigger for the other mailboxes', async () => {
  const gone = new TestMailServer('open sesame');
  await gone.start();
  await connectMail();
  await connectMail('otto@example.org', gone.ports);
  await create('email', 'new_email');
  // Stops after the trigger was created, so that the failure hits a mailbox that the trigger
  // already watches.
  gone.stop();
  mail.messageCount = 2;
  await checkApps();
  expect(await listRuns()).toHaveLength(1);
  expect((await trigger())?.problem).toMatch(/otto@example\.org/);
});

test('e-mails received while the engine was off start the bot after the next start', async () => {
  await connectMail();
  await create('email', 'new_email');
  // Stopping, unlike removing, leaves the data folder for the next engine. No check is called
  // below: the run must come from the engine's start.
  await tolva.stop();
  mail.messageCount = 2;
  tolva = await TestEngine.start({ dataFolder: tolva.folder });
  await expect.poll(listRuns).toHaveLength(1);
});

test('the GitHub trigger finds new issues of the same second and ignores pull requests', async () => {
  await connectGithub();
  // All issues share this second, so a comparison of times alone would miss issue 2 or report
  // issue 1 again.
  const at = '2026-12-23T10:00:00Z';
  const issue = (id: number, title: string, more = {}) => ({
    ...{ id, number: id, title, created_at: at, repository: { full_name: 'anna/garden' } },
    ...{ user: { login: 'otto' }, html_url: 'https://page', body: 'They wilt.', ...more },
  });
  githubResponses['/issues'] = [issue(1, 'Old beans')];
  await create('github', 'issue');
  githubResponses['/issues'] = [
    issue(3, 'A fix', { pull_request: {} }),
    issue(2, 'New peas'),
    issue(1, 'Old beans'),
  ];
  await checkApps();
  expect(await readEventFile((await listRuns())[0])).toBe(
    'anna/garden#2: New peas\nBy otto, https://page\n\nThey wilt.',
  );
});

/**
 * Newest first, as the played GitHub serves them. Every fourth entry is a pull request: of 161
 * entries, the 41 with the numbers 0, 4, … 160 drop out and 120 issues remain.
 */
const listIssues = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    id: index,
    number: index,
    // Three issues of each second.
    created_at: new Date(Date.UTC(2026) + Math.floor(index / 3) * 1000).toISOString(),
    ...(index % 4 === 0 && { pull_request: {} }),
  })).reverse();

test.each([
  ['e-mails', 'email', 'new_email', 20, () => (mail.messageCount = 46), 45],
  ['issues', 'github', 'issue', 50, () => (githubResponses['/issues'] = listIssues(161)), 120],
])('many new %s reach the bot in several runs, each once and in order', async (...given) => {
  // `most` is the largest number of events in one run. 45 e-mails make runs of 20, 20 and 5; 120
  // issues make 50, 50 and 20.
  const [, app, event, most, addNews, count] = given;
  await connectGithub();
  await connectMail();
  await create(app, event);
  addNews();
  // Four checks for three runs: the last one shows that nothing is delivered again.
  for (const _ of 'abcd') await checkApps();
  const numbers = await readEventNumbers();
  expect(numbers.map(({ length }) => length)).toEqual([most, most, count - 2 * most]);
  const all = numbers.flat();
  // The set drops repeated numbers and the sort puts them in order, so the two lists are equal
  // only if neither was needed.
  expect(all).toEqual([...new Set(all)].sort((one, other) => one - other));
});

test('issues that take longer to read than one check still reach the bot, each once and in order', async () => {
  await connectGithub();
  await create('github', 'issue');
  // Kept from before the spy, as calling Date.now inside the mock would call the mock again.
  const realNow = Date.now;
  let passed = 0;
  const now = vi.spyOn(Date, 'now').mockImplementation(() => realNow() + passed);
  // A check ends after a minute, so it reads two pages.
  github.on('request', ({ url }) => {
    // Each page seems to take 31 seconds, so the second one passes the minute. The 261 entries
    // fill six pages, more than one check can read.
    if (url?.startsWith('/issues')) passed += scaleTimeout(31_000);
  });
  try {
    githubResponses['/issues'] = listIssues(261);
    for (const _ of 'abcd') await checkApps();
    // Nine new entries shift the pages between checks: number 215 moves from index 45 on the first
    // page to index 54 on the second. It must be neither lost nor sent twice.
    githubResponses['/issues'] = listIssues(270);
    const expected = listIssues(270)
      .map(({ id }) => id)
      .filter((id) => id % 4 !== 0)
      .reverse();
    // 202 issues remain after the pull requests are taken out, which at 50 a run needs five runs,
    // and reading takes several checks for each; 40 leave ample room.
    for (let checks = 0; checks < 40; checks += 1) await checkApps();
    expect((await readEventNumbers()).flat()).toEqual(expected);
  } finally {
    // Restores the clock even when an expectation fails, so that later tests see the real time.
    now.mockRestore();
  }
});

test('an unreadable e-mail reaches the bot once, and does not hold up the next ones', async () => {
  await connectMail();
  await create('email', 'new_email');
  const part = { type: 'PLAIN', content: '', fileName: 'a.txt' } as const;
  // Number 8 is the first new message. Its huge count of parts is what makes it unreadable.
  mail.messages[8] = { ...part, others: Array.from({ length: 70_000 }, () => part) };
  mail.messageCount = 3;
  for (const _ of 'abc') await checkApps();
  const files = await Promise.all((await listRuns()).reverse().map(readEventFile));
  // Three checks give just two runs: the unreadable message is reported in a run of its own, and
  // number 9 follows.
  expect(files).toEqual([
    expect.stringMatching(/^anna@example\.org\/8\n\[This email cannot be read/),
    expect.stringMatching(/^anna@example\.org\/9\n.*They are grün\.$/s),
  ]);
});

test('a mail server that hangs delays no other events', async () => {
  await connectMail();
  await create('email', 'new_email');
  await connectGithub();
  await create('github', 'issue');
  mail.hangsAt = 'EXAMINE';
  githubResponses['/issues'] = listIssues(2);
  // Not awaited yet, because this check cannot end while the mail server hangs.
  const polling = checkApps();
  await expect.poll(listRuns).toHaveLength(1);
  // Ends the hanging connection, which lets the check finish.
  mail.stop();
  await polling;
});

test('a mailbox that hangs delays no other mailbox, and is not asked twice at once', async () => {
  const slow = new TestMailServer('open sesame');
  await slow.start();
  await connectMail();
  await connectMail('otto@example.org', slow.ports);
  await create('email', 'new_email');
  const countRequests = () => slow.receivedLines.filter((line) => / EXAMINE /.test(line)).length;
  // The engine's own poll, which comes once a minute, would disturb the count.
  const atFirst = countRequests();
  // Brings on the engine's own poll now and waits for it. The clock then stands still, so no
  // further one falls into the count.
  tolva.engine.clock.advance(60_000);
  await expect.poll(countRequests).toBeGreaterThan(atFirst);
  const before = countRequests();
  slow.hangsAt = 'EXAMINE';
  slow.messageCount = 2;
  // Shared by both polls, so that the second can tell which mailboxes the first is still asking.
  const polled = new Set<string>();
  const polling = [];
  for (const count of [1, 2]) {
    mail.messageCount += 1;
    polling.push(pollTriggers(tolva.engine, polled));
    // A run for each new message of Anna's must appear while the other mailbox still hangs.
    await expect.poll(listRuns).toHaveLength(count);
  }
  // The second poll ends although the first still waits, so the count below covers both.
  await polling[1];
  expect(countRequests()).toBe(before + 1);
  // Breaks the hanging request, so that the first poll ends and notes the problem.
  slow.closeConnections();
  await polling[0];
  expect((await trigger())?.problem).toMatch(/otto@example\.org/);

  slow.hangsAt = undefined;
  for (const _ of 'ab') await checkApps();
  expect((await trigger())?.problem).toBe('');
  const files = await Promise.all((await listRuns()).reverse().map(readEventFile));
  // Otto's message was held up, not lost: it comes last, in a run of its own.
  expect(files.map((file) => file.match(/\w+@example\.org\/\d+/g))).toEqual([
    ['anna@example.org/8'],
    ['anna@example.org/9'],
    ['otto@example.org/8'],
  ]);
  // This server was made inside the test, so afterEach does not stop it.
  slow.stop();
});

test.each([
  [
    'GitHub',
    'github',
    'issue',
    (isRefused: boolean) => (githubResponses['/issues'] = isRefused ? 401 : 503),
  ],
  [
    'anna@example.org',
    'email',
    'new_email',
    (isRefused: boolean) => {
      // The password is changed in both cases, but while the server is down it does not come to a
      // sign-in.
      mail.isDown = !isRefused;
      mail.password = 'changed';
    },
  ],
])('the user learns that %s refuses the sign-in, but not of an outage', async (...given) => {
  const [name, app, event, fail] = given;
  await connectGithub();
  await connectMail();
  await create(app, event);
  // Notices are messages whose record holds an incident; they are read from the database,
  // whichever thread they stand in.
  const listNotices = () =>
    tolva.engine.db.all<{ text: string }>(
      "SELECT record ->> '$.text' AS text FROM messages WHERE record ->> '$.incident' IS NOT NULL",
    );
  fail(false);
  await checkApps();
  // An outage shows on the trigger itself but sends the user no message.
  expect((await trigger())?.problem).not.toBe('');
  expect(listNotices()).toEqual([]);
  fail(true);
  // Two refused checks must lead to one notice, not two.
  for (const _ of 'ab') await checkApps();
  expect(listNotices()).toEqual([
    { text: expect.stringMatching(/is no longer accepted.*“Apps”/s) },
  ]);
  expect(listNotices()[0]?.text).toContain(name);
});

test('a trigger shows the error of its app until the app can be read again', async () => {
  await connectGithub();
  githubResponses['/notifications'] = 403;
  // The trigger is created despite the error and shows it at once, before any check.
  expect((await create('github', 'notification')).problem).toMatch(/\(403\)/);
  githubResponses['/notifications'] = [];
  await checkApps();
  expect((await trigger())?.problem).toBe('');
});

test('a trigger can only use a connected app that its bot may use', async () => {
  const { id: botId } = await tolva.mainBot();
  const catalogue = async () =>
    (await tolva.call('GET', `/api/app-triggers/events?botId=${botId}`)).body;
  expect(await catalogue()).toMatchObject({
    apps: [],
    unavailable: expect.stringMatching(/Apps/),
    notConnected: [{ name: 'Email' }, { name: 'GitHub' }],
  });
  // The refusals differ by cause: 409 while the app is not connected, 400 for an unknown event,
  // 403 when the bot may not use the app.
  expect((await create('github', 'issue')).status).toBe(409);
  await connectGithub();
  expect(await catalogue()).toMatchObject({
    apps: [{ app: 'github', name: 'GitHub', events: [{ event: 'notification' }, {}, {}] }],
    unavailable: '',
  });
  expect((await create('github', 'sunrise')).status).toBe(400);
  const w = workspaceOf(tolva.engine, 'local');
  for (const { id } of listSecrets(w, 'github')) {
    // Leaves GitHub connected but gives its sign-in to another bot alone, which separates the 403
    // from the 409 above.
    changeSecret(w, 'github', id, { facts: { bots: ['another'] } });
  }
  expect((await create('github', 'issue')).status).toBe(403);
});
