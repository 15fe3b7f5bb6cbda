import type { Workspace } from '../../context';
import type { Bots } from './compareVaults';
import { listMovedBots, saveMovedBot } from './movedBots';
import type { SourceItem } from './sourceVault';

/**
 * Notes which items from Kova's vault the moved bots have received. An item that the user has
 * deleted since, or the access of a bot that the user has removed, does not return unasked.
 */
export class VaultReceipts {
  private readonly moved;
  private readonly received: Map<string, Set<string>>;

  constructor(private readonly w: Workspace) {
    this.moved = listMovedBots(w);
    this.received = new Map(
      [...this.moved].map(([botId, { vaultItems }]) => [botId, new Set(vaultItems)]),
    );
  }

  /** Returns the moved bots that used the item in Kova and have not received it yet. */
  findNewUsers({ id, bots }: SourceItem): Bots {
    const lacksItem = (botId: string) => !this.received.get(botId)?.has(id);
    if (bots !== 'all') return bots.filter(lacksItem);
    const lacking = [...this.moved.keys()].filter(lacksItem);
    return lacking.length === this.moved.size ? 'all' : lacking;
  }

  /** Whether one of the bots has moved. */
  hasMoved(bots: Bots): boolean {
    return bots === 'all' ? this.moved.size > 0 : bots.length > 0;
  }

  add({ id, bots }: SourceItem): void {
    for (const botId of bots === 'all' ? this.moved.keys() : bots)
      this.received.get(botId)?.add(id);
  }

  save(): void {
    for (const [botId, moved] of this.moved) {
      const vaultItems = [...(this.received.get(botId) ?? [])];
      saveMovedBot(this.w, botId, { ...moved, vaultItems });
    }
  }
}
