/*
 * Checks how library answers become uniform lists: which entries are kept, and how names, kinds,
 * IDs and dates are filled in when the engine leaves them out.
 */
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getAllLibrary, getLibrary } from './library';

const api = new EngineClient();

describe('the library', () => {
  it('lists pages and files with their original paths', async () => {
    // The capitals and the double space have to come through unchanged, since the path identifies
    // the file.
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
    // The ID joins the message ID and the parsed address, hence the added slash at the end. The
    // entry with neither path nor address is dropped.
    expect(library.pages).toMatchObject([
      { id: 'm:https://a.example/', name: 'Asset', path: '', kind: 'page' },
    ]);
    // One record expands into its attachments and links. They take over its thread and its time
    // `at`, and a missing name comes from the last part of the path.
    expect(library.files).toMatchObject([
      { id: `m:${path}`, path, name: 'report.pdf', kind: 'file', modifiedAt: 5 },
      { path: '/a.png', name: 'a.png', kind: 'image', mime: 'image/png' },
      { path: '/out/list.csv', name: 'list.csv', kind: 'file', threadId: 't' },
    ]);
    // Two attachments and one link make three; the number 7 among the links yields nothing.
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
    // Without a message ID, the bot ID comes first in the item ID. The ISO date becomes
    // milliseconds.
    expect(dated).toMatchObject({ id: 'b:/a', botName: 'Bo', modifiedAt: Date.UTC(2026, 0, 2) });
    // A date that cannot be parsed is left out, but the item stays.
    expect(undated?.modifiedAt).toBeUndefined();
  });
});
