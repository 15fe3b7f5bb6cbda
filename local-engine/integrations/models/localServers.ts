/*
 * Asks a fixed list of candidate servers for their models and publishes in `found` those that
 * report at least one. Callers await `refresh` and then read `found`, which stays empty until a
 * first search has finished and is replaced as a whole.
 */
import { detectSoftware, type ServerSoftware } from './localContextWindow';
import { listModels, type ModelOption } from './modelServer';

export interface LocalServer {
  id: string;
  name: string;
  url: string;
  models: ModelOption[];
  software: ServerSoftware | undefined;
}

const CACHE_MS = 10_000;
const TIMEOUT_MS = 500;

/**
 * Finds model servers on this computer, such as Ollama, at their usual addresses. They need no
 * key.
 */
export class LocalServers {
  found: LocalServer[] = [];
  private refreshedAt = 0;
  private refreshing: Promise<void> | null = null;

  constructor(private readonly candidates: Omit<LocalServer, 'models' | 'software'>[]) {}

  refresh(isForced = false): Promise<void> {
    const isCached = Date.now() - this.refreshedAt < CACHE_MS;
    if (isCached && !isForced) return Promise.resolve();
    // Concurrent calls share one search, even forced ones. Clearing the promise in `finally` lets
    // a later call search again after a failure too.
    this.refreshing ??= this.findServers().finally(() => {
      this.refreshing = null;
    });
    return this.refreshing;
  }

  private async findServers(): Promise<void> {
    const servers = await Promise.all(
      this.candidates.map(async (candidate) => {
        const models = await listModels(candidate, TIMEOUT_MS).catch(() => []);
        if (models.length === 0) return [];
        return [{ ...candidate, models, software: await detectSoftware(candidate) }];
      }),
    );
    this.found = servers.flat();
    this.refreshedAt = Date.now();
  }
}
