/*
 * Asks each given place for its models and keeps those that answer with at least one in `found`,
 * which is current only once the promise from `look` has settled.
 */
import { findSoftware, type Software } from './localWindow';
import { listModels, type ModelOption } from './modelServer';

export interface LocalServer {
  id: string;
  name: string;
  url: string;
  models: ModelOption[];
  software: Software | undefined;
}

const LOOK_AGAIN_AFTER = 10_000;
const ANSWER_WITHIN = 500;

/** Model servers that run on this computer and need no key, found at their usual addresses. */
export class LocalServers {
  found: LocalServer[] = [];
  private lookedAt = 0;
  private looking: Promise<void> | null = null;

  constructor(private readonly places: Omit<LocalServer, 'models' | 'software'>[]) {}

  look(isFresh = false): Promise<void> {
    // `lookedAt` starts at 0, so the first look always asks.
    const isKnown = Date.now() - this.lookedAt < LOOK_AGAIN_AFTER;
    if (isKnown && !isFresh) return Promise.resolve();
    // Callers during a running search share it, even with `isFresh`.
    this.looking ??= this.ask().finally(() => {
      this.looking = null;
    });
    return this.looking;
  }

  private async ask(): Promise<void> {
    const answers = await Promise.all(
      this.places.map(async (place) => {
        // A failing server counts as one without models, so it cannot spoil the search for the
        // others.
        const models = await listModels(place, ANSWER_WITHIN).catch(() => []);
        if (models.length === 0) return [];
        return [{ ...place, models, software: await findSoftware(place) }];
      }),
    );
    this.found = answers.flat();
    this.lookedAt = Date.now();
  }
}
