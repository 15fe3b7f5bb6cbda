import { newId } from '../ids';

interface Entry {
  number: number;
  home: string;
  data: string;
}

const MAX_ENTRIES = 30_000;
const MAX_LENGTH = 24 * 1024 * 1024;

/** The latest events of all homes in one order, so that a stream can go on where it broke off,
 * however many homes it hears. It lives in memory: a cursor of an earlier process, or one that fell
 * out at the old end, is unknown. */
export class EventLog {
  private name = newId().slice(0, 8);
  private entries: Entry[] = [];
  private first = 0;
  private last = 0;
  private length = 0;
  /** From which number on the events of a home that was replaced make sense. */
  private readonly begun = new Map<string, number>();

  get cursor(): string {
    return this.cursorOf(this.last);
  }

  /** Keeps the event and gives its id. */
  add(home: string, data: string): string {
    this.last += 1;
    this.entries.push({ number: this.last, home, data });
    this.length += data.length;
    while (this.entries.length - this.first > MAX_ENTRIES || this.length > MAX_LENGTH) {
      this.length -= this.entries[this.first]?.data.length ?? 0;
      this.first += 1;
    }
    if (this.first > MAX_ENTRIES) {
      this.entries = this.entries.slice(this.first);
      this.first = 0;
    }
    return this.cursor;
  }

  /** Every event of these homes after the cursor, or null when one of them is no longer known. */
  since(cursor: string, homes: string[]): { id: string; data: string }[] | null {
    const [name, text] = cursor.split('-');
    const number = Number(text);
    const oldest = this.entries[this.first]?.number ?? this.last + 1;
    if (name !== this.name || !Number.isInteger(number)) return null;
    if (number > this.last || number < oldest - 1) return null;
    if (homes.some((home) => number < (this.begun.get(home) ?? 0))) return null;
    return this.entries
      .slice(this.first + number - oldest + 1)
      .filter(({ home }) => homes.includes(home))
      .map((entry) => ({ id: this.cursorOf(entry.number), data: entry.data }));
  }

  /** Makes every cursor given so far unknown to the readers of a home. */
  beginAnew(home: string): void {
    this.add('', '');
    this.begun.set(home, this.last);
  }

  /** Makes every cursor given so far unknown. */
  forget(): void {
    this.name = newId().slice(0, 8);
    this.entries = [];
    this.first = 0;
    this.length = 0;
  }

  private cursorOf(number: number): string {
    return `${this.name}-${number}`;
  }
}
