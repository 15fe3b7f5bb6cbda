import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { changeNote, findNote, listTopicPaths } from '../workspaces/memory/memory';
import { writeTopic } from './startingMemory';

/** In characters. A note cuts longer lines. */
const MAX_LINE_LENGTH = 20_000;

interface EventRoutine {
  name: string;
  prompt: string;
}

const formatLine = ({ name, prompt }: EventRoutine): string =>
  `- **${name}**${prompt && ` — ${prompt.replace(/\s+/g, ' ')}`}`.slice(0, MAX_LINE_LENGTH);

/**
 * The notes about routines that have no schedule, because an event started them at the other
 * assistant. Each has a line, which is identified by its hash.
 */
export class EventRoutines {
  private readonly topic: string;
  private readonly paths = new Map<string, string>();
  private readonly added = new Map<string, string>();
  private readonly removed = new Set<string>();

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
    maker: string,
  ) {
    this.topic = `routines-from-${maker}`;
    this.readNotes();
  }

  /** Whether `save()` has nothing to do. */
  get isSaved(): boolean {
    return this.added.size + this.removed.size === 0;
  }

  has(id: string): boolean {
    return this.added.has(id) || (this.paths.has(id) && !this.removed.has(id));
  }

  /** Returns the id of the line, which `save()` stores unless it is there already. */
  add(routine: EventRoutine): string {
    const line = formatLine(routine);
    const id = hashOf(line);
    if (!this.has(id)) this.added.set(id, line);
    return id;
  }

  remove(id: string): void {
    this.removed.add(id);
  }

  save(): void {
    if (this.isSaved) return;
    const { w, botId, paths, added, removed } = this;
    for (const path of new Set([...removed].flatMap((id) => paths.get(id) ?? []))) {
      const lines = this.readLines(path).filter((line) => !removed.has(hashOf(line)));
      changeNote(w, botId, { path, text: lines.join('\n'), actor: 'user' });
    }
    if (added.size > 0) {
      const heading = paths.size === 0 ? ['# Work that began by events', ''] : [];
      writeTopic(w, botId, this.topic, [...heading, ...added.values()]);
    }
    added.clear();
    removed.clear();
    this.readNotes();
  }

  private readNotes(): void {
    this.paths.clear();
    for (const path of listTopicPaths(this.w, this.botId)) {
      if (!path.startsWith(`memory/${this.topic}`)) continue;
      for (const line of this.readLines(path)) this.paths.set(hashOf(line), path);
    }
  }

  private readLines(path: string): string[] {
    return (findNote(this.w, this.botId, path)?.text ?? '').split('\n');
  }
}
