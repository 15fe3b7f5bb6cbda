import { setPriority } from 'node:os';
import { buffer } from 'node:stream/consumers';
import { Worker } from 'node:worker_threads';

/**
 * The engine starts this program to read untrusted content. The first argument names the kind of
 * content and the second one the time limit in milliseconds. The program reads the content from
 * its input and prints the text.
 */
const readers: Record<string, (content: Buffer) => Promise<string | null>> = {
  office: async (content) =>
    (await import('./workspaces/files/office/readOffice')).readOffice(content),
  pdf: async (content) => (await import('./workspaces/files/readPdf')).readPdf(content),
  inbox: async (content) => {
    const { readInbox } = await import('./integrations/mail/readInbox');
    return readInbox(JSON.parse(content.toString()), print);
  },
  table: async (content) =>
    (await import('./workspaces/data/importTable')).importTable(content.toString()),
  backup: async (content) => {
    const { reportSnapshot } = await import('./workspaces/backup/checkSnapshot');
    const { findLocalAccess } = await import('./integrations/settings/localAccess');
    return reportSnapshot(content.toString(), findLocalAccess);
  },
  team: async (content) => (await import('./importing/readTeam')).readTeam(content.toString()),
};

const MB = 1024 * 1024;
const [, , kind = '', within] = process.argv;
/** A table is read cell by cell, which needs more memory. */
const MAX_MEMORY = (kind === 'table' ? 1600 : 900) * MB;
/**
 * Longer than any mail or table that people read, and twice as long as a team file. The engine
 * loads the whole text into memory.
 */
const MAX_TEXT_LENGTH = (kind === 'team' ? 64 : 20) * MB;

let printedLength = 0;

function print(text: string): void {
  printedLength += text.length;
  if (printedLength > MAX_TEXT_LENGTH) process.exit(1);
  process.stdout.write(text);
}

// Reading blocks the main thread, so a worker watches time and memory. It also stops the program
// when the engine has ended.
const watchdogSource = `
  const end = () => process.kill(process.pid, 'SIGKILL');
  setTimeout(end, ${Number(within)});
  setInterval(() => process.memoryUsage.rss() > ${MAX_MEMORY} && end(), 50);
  setInterval(() => {
    try {
      process.kill(${process.ppid}, 0);
    } catch {
      end();
    }
  }, 1000);
`;
new Worker(watchdogSource, { eval: true }).unref();
// Gives this process a lower priority than the engine, which must stay responsive.
setPriority(5);

print((await readers[kind]?.(await buffer(process.stdin))) ?? '');
