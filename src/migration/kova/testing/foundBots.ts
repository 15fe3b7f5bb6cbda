import { normalizeKovaDiscovery } from '../kovaRecords';

/** Bots that the engine found, with an empty department, a repeated id and an unnamed bot. */
export const foundBots = normalizeKovaDiscovery({
  departments: [{ name: 'Empty' }, { name: 'Sales' }, { name: 'Sales' }],
  bots: [
    { id: 'a', name: 'Ada', title: 'Writes', section: 'Sales', threads_count: '3' },
    { id: 'a', name: 'Second' },
    { id: 'b', name: ' ', section: 'Care', shadow_cutover: { stage: 'synced_delta' } },
    { name: 'Nobody' },
  ],
});
