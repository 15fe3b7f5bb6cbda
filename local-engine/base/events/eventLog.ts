import { newId } from '../ids';

interface Entry {
  number: number;
  workspaceId: string;
  data: string;
}

const MAX_ENTRIES = 30_000;
const MAX_LENGTH = 24 * 1024 * 1024;

/**
 * The latest events of all workspaces in one order, so that a stream can resume after a
 * disconnect, however many workspaces it covers. The log lives in memory: a cursor from an
 * earlier process, or from before the oldest entry, is unknown.
 */
export class EventLog {
  private name = newId().slice(0, 8);
  private entries: Entry[] = [];
  private firstIndex = 0;
  private lastNumber = 0;
  private totalLength = 0;
  /** The first valid event number of each workspace whose data was replaced. */
  private readonly resetNumbers = new Map<string, number>();

  get cursor(): string {
    return this.cursorOf(this.lastNumber);
  }

  /** Stores the event and returns its id. */
  add(workspaceId: string, data: string): string {
    this.lastNumber += 1;
    this.entries.push({ number: this.lastNumber, workspaceId, data });
    this.totalLength += data.length;
    while (this.entries.length - this.firstIndex > MAX_ENTRIES || this.totalLength > MAX_LENGTH) {
      this.totalLength -= this.entries[this.firstIndex]?.data.length ?? 0;
      this.firstIndex += 1;
    }
    if (this.firstIndex > MAX_ENTRIES) {
      this.entries = this.entries.slice(this.firstIndex);
      this.firstIndex = 0;
    }
    return this.cursor;
  }

  /** Returns all events of the workspaces after the cursor, or null if events may be missing. */
  since(cursor: string, workspaceIds: string[]): { id: string; data: string }[] | null {
    const [name, text] = cursor.split('-');
    const number = Number(text);
    const oldest = this.entries[this.firstIndex]?.number ?? this.lastNumber + 1;
    if (name !== this.name || !Number.isInteger(number)) return null;
    if (number > this.lastNumber || number < oldest - 1) return null;
    if (workspaceIds.some((workspaceId) => number < (this.resetNumbers.get(workspaceId) ?? 0)))
      return null;
    return this.entries
      .slice(this.firstIndex + number - oldest + 1)
      .filter(({ workspaceId }) => workspaceIds.includes(workspaceId))
      .map((entry) => ({ id: this.cursorOf(entry.number), data: entry.data }));
  }

  /** Makes all earlier cursors invalid for streams that cover the workspace. */
  resetWorkspace(workspaceId: string): void {
    this.add('', '');
    this.resetNumbers.set(workspaceId, this.lastNumber);
  }

  /** Makes all earlier cursors invalid. */
  clear(): void {
    this.name = newId().slice(0, 8);
    this.entries = [];
    this.firstIndex = 0;
    this.totalLength = 0;
  }

  private cursorOf(number: number): string {
    return `${this.name}-${number}`;
  }
}
