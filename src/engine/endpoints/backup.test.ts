/*
 * Checks that starting and polling a backup read the job's state alike.
 */
import { expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getBackupJob, startBackup } from './backup';

const api = new EngineClient();

it('reports a backup as ready only in the state "ready"', async () => {
  for (const [sent, state] of [
    ['queued', 'running'],
    ['ready', 'ready'],
    [undefined, 'running'],
  ]) {
    // One stub answers both calls below. An unfinished or missing state has to be read as running.
    stubFetch({ body: { state: sent, id: 'a' } });
    expect(await startBackup(api, 'j', 'password')).toMatchObject({ state, id: 'a' });
    expect(await getBackupJob(api, 'j')).toMatchObject({ state });
  }
});
