/*
 * Checks which HTTP method, address and JSON body the endpoint functions send. Each case installs
 * `stubFetch` first, makes one call through the shared client and then inspects the list of
 * requests that the stub recorded. The table covers calls with JSON or no body; a separate test
 * covers the upload, whose body has to stay binary.
 */
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { restoreBackup, uploadBackup } from './backup';
import { getGithub, githubToken } from './github';
import { markInbox } from './inbox';
import { getAllLibrary } from './library';
import { repairEmailOutgoing, testEmail } from './mail';
import { getSkills, setSkillEnabled } from './skills';
import { exportTeamBackup } from './team';

const api = new EngineClient();

describe('requests to the engine', () => {
  // A row holds the call, the expected method and path, and the expected body. A row without a
  // third element expects no body at all, so a read that starts to send one fails.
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
    // The stub has to be in place before the call, because the request goes out as soon as the
    // function runs.
    const sent = stubFetch({});
    await call();
    // Comparing the whole list with a single line also proves that the call sends exactly one
    // request. Plain reads set no method, hence the fallback to GET.
    expect(sent.map(({ init, path }) => `${init.method ?? 'GET'} ${path}`)).toEqual([line]);
    expect(sent[0]?.body).toEqual(body);
  });

  it('uploads a backup as raw bytes', async () => {
    const archive = new Blob(['zip']);
    const sent = stubFetch({ body: { id: 'u' } });
    expect(await uploadBackup(api, archive)).toEqual({ id: 'u' });
    // `toBe` compares identity: the same Blob has to reach fetch, not a JSON form or a copy of it.
    expect(sent[0]?.body).toBe(archive);
    expect(sent[0]?.headers.get('content-type')).toBe('application/octet-stream');
  });
});
