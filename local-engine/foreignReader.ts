import { setPriority } from 'node:os';
import { buffer } from 'node:stream/consumers';
import { Worker } from 'node:worker_threads';

/** A program that the engine starts for whatever strangers have written: it reads its input as the
 * kind that its first argument names, and prints the text. The second one says how many milliseconds it
 * may take. */
const readers: Record<string, (content: Buffer) => Promise<string | null>> = {
  office: async (content) => (await import('./homes/files/office/readOffice')).readOffice(content),
  pdf: async (content) => (await import('./homes/files/pdfText')).readPdf(content),
  letter: async (content) =>
    (await import('./reach/mail/letterText')).letterText(content.toString()),
  table: async (content) =>
    (await import('./homes/data/layOutTable')).layOutTable(content.toString()),
  backup: async (content) =>
    (await import('./homes/backup/checkSnapshot')).reportSnapshot(content.toString()),
};

const MB = 1024 * 1024;
const [, , kind = '', within] = process.argv;
/** A table is read cell by cell. */
const MOST_MEMORY = (kind === 'table' ? 1600 : 900) * MB;
/** More than any letter or table for people. The engine takes it in at once. */
const LONGEST = 20 * MB;

// While something is read, only another thread can look at the clock and at the memory. It does so
// also when the engine is gone.
const guard = `
  const end = () => process.kill(process.pid, 'SIGKILL');
  setTimeout(end, ${Number(within)});
  setInterval(() => process.memoryUsage.rss() > ${MOST_MEMORY} && end(), 50);
`;
new Worker(guard, { eval: true }).unref();
// People come first.
setPriority(5);

const text = await readers[kind]?.(await buffer(process.stdin));
if (text && text.length > LONGEST) process.exit(1);
process.stdout.write(text ?? '');
