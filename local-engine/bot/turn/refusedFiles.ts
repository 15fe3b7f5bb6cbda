import { type LearnedLimits, recordRefusal } from './learnedLimits';

/** How many files are left out alone before several are left out together. */
const MAX_ALONE = 4;
/** The number of refused files that are remembered for a model. */
const MAX_REMEMBERED = 200;

/** Returns groups of files to leave out together: first the older half, then more, at last all. */
function planGroups(newestFirst: string[]): string[][] {
  const groups = [newestFirst];
  for (let kept = 1; kept <= newestFirst.length / 2; kept *= 2) {
    groups.unshift(newestFirst.slice(kept));
  }
  return groups;
}

/**
 * Returns which files to leave out of each further request, until the server accepts one. A new
 * file is the most likely cause, so the newest files are first left out alone. Of many suspects
 * from earlier requests, none is more likely than the others.
 */
function planTrials(newestFirst: string[], suspects: string[]): string[][] {
  if (suspects.length > MAX_ALONE) return planGroups(suspects);
  const files = suspects.length > 0 ? suspects : newestFirst;
  return [...files.slice(0, MAX_ALONE).map((id) => [id]), ...planGroups(files)];
}

const areSame = (some: string[], others: string[]): boolean =>
  some.length === others.length && some.every((id) => others.includes(id));

/**
 * Finds the files because of which a server rejects a request. A file is remembered only if the
 * server has rejected a request with it, and has accepted the same request without it.
 */
export class RefusedFiles {
  /** The files that are left out of the next request, beside the remembered ones. */
  private omitted: string[] = [];
  private planned: string[][] | null = null;
  private failed: string[][] = [];
  /** Files without which the server has accepted a request, although not all are to blame. */
  private suspects: string[] = [];

  constructor(
    private readonly limits: LearnedLimits,
    private readonly now: () => number,
  ) {}

  isKnown = (id: string): boolean => this.limits.files?.includes(id) === true;

  /** Returns the ids of the files that are left out of the next request. */
  list(): Set<string> {
    return new Set([...(this.limits.files ?? []), ...this.suspects, ...this.omitted]);
  }

  /**
   * Chooses other files to leave out after the server has rejected a request with the given ones.
   * Returns false if it has rejected the request without any file, too.
   */
  tryWithoutOthers(newestFirst: string[], named?: string): boolean {
    if (!this.planned) {
      const suspects = newestFirst.filter((id) => this.limits.suspects?.includes(id));
      const plan = planTrials(newestFirst, suspects);
      this.planned = [...(named ? [[named]] : []), ...plan, newestFirst];
    }
    this.failed.push(this.omitted);
    const isNew = (trial: string[]) => !this.failed.some((failed) => areSame(failed, trial));
    this.omitted = this.planned.find(isNew) ?? [];
    return this.omitted.length > 0;
  }

  /** Remembers what the last rejections were about, once the server has accepted a request. */
  learnFromResponse(): void {
    if (!this.planned) return;
    const isToBlame = (id: string) => {
      const others = this.omitted.filter((other) => other !== id);
      return this.failed.some((failed) => areSame(failed, others));
    };
    const found = this.omitted.filter(isToBlame);
    // They stay out of this answer, so that its further steps are not delayed as well.
    const unclear = this.omitted.filter((id) => !found.includes(id));
    this.suspects.push(...unclear);
    const files = [...(this.limits.files ?? []), ...found].slice(-MAX_REMEMBERED);
    recordRefusal(this.limits, { files, suspects: unclear }, this.now());
    [this.omitted, this.planned, this.failed] = [[], null, []];
  }
}
