/*
 * Runs real downloads from a local test site through a bot's browser and checks the size limit
 * from end to end. The site offers one file that fits but stays unfinished, one that is a single
 * byte too large, and one that never ends. The test starts them in turn, waits for the endless
 * ones to be cut off, and only then lets the good file finish. A second test sends uploads against
 * the same limit.
 */
import { readdirSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { listUnsentFiles } from '../../workspaces/files/files';
import type { BotBrowser } from './botBrowser';
import { ARTIFACTS_FOLDER } from './openBrowser';
import { TestSite } from './testSite';

const MB = 1024 * 1024;
const MAX_FILE_MB = 3;

let tolva: TestEngine;
let site: TestSite;
let botId: string;
let browser: BotBrowser;
/**
 * The handler of `/slow` replaces this, so it does nothing until that request has arrived.
 */
let finishSlowFile = () => {};
/**
 * The server's side of each endless download. A closed response shows that the browser has stopped
 * loading.
 */
const endlessFiles: ServerResponse[] = [];

/**
 * Sending it as an attachment makes the browser download it instead of showing it.
 */
function startFile(response: ServerResponse, name: string): ServerResponse {
  const disposition = `attachment; filename="${name}"`;
  const type = 'application/octet-stream';
  return response.writeHead(200, { 'content-disposition': disposition, 'content-type': type });
}

/**
 * Each read supplies another 256 KB and never an end, and no length is announced, so the limit can
 * only be noticed while data arrives.
 */
function sendEndlessFile(response: ServerResponse): void {
  endlessFiles.push(response);
  const content = new Readable({ read: () => void content.push(Buffer.alloc(MB / 4)) });
  content.pipe(startFile(response, 'endless.bin'));
}

beforeAll(async () => {
  tolva = await TestEngine.start();
  // The page at `/` clicks a download link within a frame and then removes the frame. `/endless`
  // waits 300 ms before it answers, so that the frame is gone by then.
  site = await TestSite.open({
    '/endless': (_, response) => void setTimeout(sendEndlessFile, 300, response),
    '/large': (_, response) => {
      startFile(response, 'large.bin').end(Buffer.alloc(MAX_FILE_MB * MB + 1));
    },
    '/slow': (_, response) => {
      startFile(response, 'slow.txt').write(Buffer.alloc(MB));
      finishSlowFile = () => response.end('end');
    },
    '/': `<title>Files</title><script>
      const frame = document.createElement('iframe');
      document.documentElement.append(frame);
      frame.contentDocument.write('<a download href="/endless">x</a>');
      frame.contentDocument.querySelector('a').click();
      setTimeout(() => frame.remove());
    </script>`,
  });
  ({ id: botId } = await tolva.mainBot());
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  tolva.engine.limits.set('local', { maxFileSizeMb: MAX_FILE_MB });
  browser = tolva.engine.browsers.getOrCreate(workspaceOf(tolva.engine, 'local'), botId);
});
afterAll(async () => {
  await tolva.remove();
  site.close();
});

test('a download that is too large is cancelled and leaves nothing on the disk', async () => {
  const { active } = await browser.open();
  // `goto()` rejects when an address turns into a download, which is expected here.
  const download = (path: string) => active.page.goto(site.urlOf(path)).catch(() => {});
  await download('/slow');
  await download('/large');
  await download('/endless');
  // Playwright does not report this download, because its frame is gone.
  await download('/');
  const areClosed = () => endlessFiles.map(({ closed }) => closed);
  // Two entries are needed, one from opening `/endless` and one from the frame, so this also waits
  // until both requests have come.
  await expect.poll(areClosed, { timeout: 60_000 }).toEqual([true, true]);
  finishSlowFile();
  // 1 MB and the three bytes of "end" make 1,048,579 bytes. The other downloads must not have
  // stopped this one.
  await expect
    .poll(() => listUnsentFiles(workspaceOf(tolva.engine, 'local'), botId))
    .toMatchObject([{ name: 'slow.txt', bytes: MB + 3 }]);
  const { files, failed } = await browser.downloads.takeFinished(60_000);
  expect(files).toHaveLength(1);
  // `endless.bin` stands here once although it was loaded twice, as the one from the frame is
  // never reported. Names are added as downloads fail, hence the sorting.
  expect(failed.toSorted()).toEqual(['endless.bin', 'large.bin']);
  const folder = join(tolva.folder, 'browsers', botId, ARTIFACTS_FOLDER);
  // Even `slow.txt` has to go from here, because `save()` deletes the browser's copy once the file
  // is stored.
  await expect.poll(() => readdirSync(folder)).toEqual([]);
});

test('files that a person gives to a page have the same limit', async () => {
  const give = async (megabytes: number) => {
    const body = new FormData();
    body.set('file', new File([new Uint8Array(megabytes * MB)], 'plan.bin'));
    const url = `/api/bots/${botId}/browser/upload?chooser=closed`;
    return (await tolva.fetch(url, { method: 'POST', body })).status;
  };
  // No file window with the id `closed` is open, so 2 MB get as far as a 404. The 413 for 3 MB
  // shows that the size is checked before the window is looked up.
  expect([await give(MAX_FILE_MB - 1), await give(MAX_FILE_MB)]).toEqual([404, 413]);
});
