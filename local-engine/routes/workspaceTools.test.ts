import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deleteBot } from '../bot/manage/deleteBot';
import { workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let bot: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  bot = `/api/bots/${(await tolva.mainBot()).id}`;
});
afterEach(() => tolva.remove());

test('the library lists the attachments of messages, for each bot separately', async () => {
  const file = await tolva.call<{ path: string }>('POST', '/api/files?name=plan.txt', 'a plan');
  const tag = `<attached-file path="${file.body.path}" name="plan.txt" />`;
  const sent = await tolva.send(`Look at this\n\n${tag}`);
  await tolva.waitUntilIdle();

  const { id: messageId } = sent.body.message as { id: string };
  const own = (await tolva.call<{ files: object[] }>('GET', `${bot}/library`)).body.files;
  expect(own).toEqual([
    expect.objectContaining({
      messageId,
      bytes: 8,
      attachments: [expect.objectContaining({ name: 'plan.txt' })],
    }),
  ]);

  const { bots } = (await tolva.call<{ bots: { id: string }[] }>('GET', '/api/bots')).body;
  const other = await tolva.call('GET', `/api/bots/${bots[1]?.id}/library`);
  expect(other.body.files).toEqual([]);
  const all = await tolva.call('GET', '/api/tolva-library/all?includeHidden=0&limit=200');
  expect(all.body.files).toEqual(own);
});

test('the library lists the pages that bots created, and offers each as a file', async () => {
  const shown = await tolva.ask('page');
  type Made = { path: string; name: string; threadId: string };
  const { body } = await tolva.call<{ pages: Made[]; apps: Made[]; files: object[] }>(
    'GET',
    '/api/tolva-library/all',
  );
  const [page] = [...body.pages, ...body.apps];
  expect(page).toMatchObject({ name: 'Packing list', messageId: shown.id, botName: 'Tolva' });
  const path = `/api/threads/${page?.threadId}/messages/${shown.id}/file`;
  const file = await tolva.call('POST', path, { path: page?.path });
  expect(file.body).toContain('<!doctype html>');
  expect(file.headers.get('content-disposition')).toContain('Packing%20list.html');
  expect(file.headers.get('content-security-policy')).toContain('sandbox');
  expect((await tolva.call('POST', path, { path: 'pages/2.html' })).status).toBe(404);
});

test('the library also lists pages of imported chats, the newest first', async () => {
  await tolva.ask('page');
  const { threadId } = await tolva.mainBot();
  const pages = [
    [-200_000_000, 'Long ago', 1],
    [-100_000_001, 'Later', 3],
    [-100_000_000, 'Earlier', 2],
  ] as const;
  for (const [seq, title, at] of pages) {
    const text = `\`\`\`html\n<!doctype html><title>${title}</title>\n\`\`\``;
    tolva.engine.db.run(
      'INSERT INTO messages (seq, id, accountId, threadId, at, record) VALUES (?, ?, ?, ?, ?, ?)',
      ...[seq, title, LOOPBACK_ACCOUNT, threadId, at, JSON.stringify({ role: 'bot', text })],
    );
  }
  const list = async (path: string) => {
    type Named = { name: string }[];
    const { body } = await tolva.call<{ apps: Named; pages: Named }>('GET', path);
    return [...body.apps, ...body.pages].map(({ name }) => name);
  };
  const all = ['Packing list', 'Later', 'Earlier', 'Long ago'];
  expect(await list(`${bot}/library`)).toEqual(all);
  expect(await list('/api/tolva-library/all?limit=2')).toEqual(all.slice(0, 2));
});

test('the library reads only messages with files or pages, however many others there are', async () => {
  const { db } = tolva.engine;
  const queries = vi.spyOn(db, 'all');
  await tolva.call('GET', '/api/tolva-library/all');
  const plans = queries.mock.calls
    .map(([sql]) => sql)
    .filter((sql) => sql.includes('FROM messages'))
    .map((sql) => db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`));
  const steps = plans.flat().flatMap(({ detail }) => (/ messages\b/.test(detail) ? detail : []));
  expect(steps.length).toBeGreaterThan(1);
  for (const step of steps) expect(step).toMatch(/INDEX messagesWith/);
});

test('a skill entered as text can be switched off', async () => {
  const skills = `${bot}/skills`;
  const text = '---\nname: mail\ndescription: Writes short letters\n---\n# Mail\nBe brief.';
  await tolva.call('POST', skills, { name: 'Short mail', text });
  expect((await tolva.call('POST', skills, { name: 'Short mail', text })).body).toMatchObject({
    code: 'skill_exists',
    field: 'name',
  });
  expect((await tolva.call('POST', skills, { name: 'Empty' })).body).toMatchObject({
    code: 'bad_request',
    field: 'text',
  });

  await tolva.call('PATCH', `${skills}/Short%20mail`, { enabled: false });
  expect((await tolva.call('GET', skills)).body).toMatchObject({
    skills: [{ name: 'Short mail', description: 'Writes short letters', enabled: false }],
  });
});

test('simulated mail and GitHub accounts can be connected and appear among the connections', async () => {
  const accounts = '/api/email/accounts';
  const box = { address: 'anna@example.org', password: 'wrong' };
  expect((await tolva.call('POST', accounts, box)).body).toMatchObject({ ok: false });
  expect((await tolva.call('POST', accounts, { ...box, address: 'anna' })).body).toMatchObject({
    field: 'address',
  });
  expect((await tolva.call('GET', '/api/email')).body).toEqual({
    state: 'signed-out',
    accounts: [],
  });
  await tolva.call('POST', accounts, { ...box, password: 'right' });

  const services = async () => (await tolva.call('GET', '/api/connectors/connected')).body.services;
  const started = (await tolva.call('POST', '/api/github/sign-in/start', {})).body;
  expect(started).toMatchObject({ state: 'signing-in', userCode: expect.any(String) });
  const headers = { cookie: tolva.ownerCookie };
  expect((await fetch(String(started.verificationUrl), { headers })).status).toBe(200);
  expect(await services()).toMatchObject({ gmail: { connected: true }, github: { pending: true } });

  tolva.engine.clock.advance(60_000);
  expect((await tolva.call('GET', '/api/github/sign-in')).body).toMatchObject({
    state: 'signed-in',
  });
  expect(await services()).toMatchObject({ github: { connected: true, pending: false } });
  await tolva.call('POST', '/api/github/sign-in/sign-out', {});
  expect(await services()).toEqual({ gmail: { connected: true } });
});

test('exports the team without conversations, and lists its skills and published pages', async () => {
  const { id } = await tolva.mainBot();
  const skill = { name: 'weekly-plan', text: 'description: Plans the week\n\nAsk first.' };
  await tolva.call('POST', `/api/bots/${id}/skills`, skill);
  const page = { title: 'Packing list', html: '<p>Socks</p>', ttl: '7d', brandMode: 'tolva' };
  await tolva.call('POST', '/api/canvas/share', page);
  await tolva.ask('The surprise is a kite');

  const { body: team } = await tolva.call('POST', '/api/teams/export', {
    format: 'backup',
    name: 'Tolva Team',
  });
  expect(team).toMatchObject({ format: 'openkova.backup', name: 'Tolva Team' });
  expect(team.bots).toContainEqual(
    expect.objectContaining({ skills: [{ name: skill.name, instructions: skill.text }] }),
  );
  expect(JSON.stringify(team)).not.toMatch(/help lists everything|kite/);
  const { skills } = (await tolva.call<{ skills: { name: string }[] }>('GET', '/api/skill-burgers'))
    .body;
  const summary = 'Plans the week';
  expect(skills).toContainEqual({ botId: id, name: 'weekly-plan', summary, canChange: true });
  // A skill that all bots share is listed only once.
  const help = skills.filter(({ name }) => name === 'tolva-help');
  expect(help).toEqual([{ name: 'tolva-help', summary: expect.any(String), canChange: false }]);
  const [app] = (
    await tolva.call<{ apps: { name: string; url: string }[] }>('GET', '/api/published-apps')
  ).body.apps;
  expect(app?.name).toBe('Packing list');
  expect(app?.url).toMatch(/^http:\/\/sandbox\.localhost:\d+\/s\/[\w-]+$/);
});

test('the team map shows running and queued tasks and the handoffs between bots', async () => {
  type Entry = { label: string; botId: string; threadId: string; at?: number };
  const readMap = async () =>
    (
      await tolva.call<Record<'running' | 'queued' | 'collaborations', Entry[]>>(
        'GET',
        '/api/team-map',
      )
    ).body;
  expect(await readMap()).toEqual({ running: [], queued: [], collaborations: [] });

  const { id: botId, threadId } = await tolva.mainBot();
  await tolva.send('Ask the   team about\npicnics');
  await tolva.send('And then a table', { followUp: 'queue' });
  const stream = await tolva.stream('0');
  await stream.next(({ message }) => message?.handoff !== undefined);
  stream.close();
  const { running, queued, collaborations } = await readMap();
  const task = 'Find three good places for a picnic';
  expect(running.map(({ label }) => label)).toEqual(['Ask the team about picnics', task]);
  expect(running[0]).toMatchObject({ botId, threadId, at: expect.any(Number) });
  expect(queued).toEqual([expect.objectContaining({ botId, threadId, label: 'And then a table' })]);
  const [helper] = running.slice(1);
  const handover = { botId: helper?.botId, threadId: helper?.threadId };
  const label = `Tolva → Mira: ${task}`;
  expect(collaborations).toEqual([expect.objectContaining({ ...handover, label })]);

  await tolva.waitUntilIdle();
  expect(await readMap()).toEqual({ running: [], queued: [], collaborations });
  deleteBot(workspaceOf(tolva.engine, 'local'), helper?.botId ?? '');
  expect((await readMap()).collaborations).toEqual([
    expect.objectContaining({ botId: null, label: 'Tolva → Mira' }),
  ]);
});
