import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { getCardSwitches, getDisabledCardIds } from '../../../src/migration/hub/cardSwitches';
import { ImportProcessor } from '../../../src/migration/service/ImportProcessor';
import { TestEngine } from '../../testEngine';
import { restoreRelease } from '../restoreRelease';
import { type Edition, type ExportName, exportsOf } from './exports';

/** A page that imports exports with the suggested choices. It keeps the ledger of its device. */
export class ImportingPage {
  constructor(
    private readonly engine: TestEngine,
    public ledger: string | null = null,
  ) {}

  async import(name: ExportName, edition: Edition) {
    const send = globalThis.fetch;
    vi.stubGlobal('fetch', (path: string, init?: RequestInit) => {
      if (!path.startsWith('/')) return send(path, init);
      const headers = Object.fromEntries(new Headers(init?.headers));
      return this.engine.fetch(path, { ...init, headers });
    });
    try {
      const processor = new ImportProcessor(() => {});
      const source = { ...exportsOf[name](edition), ledger: this.ledger, catalogue: [] };
      const { document } = await processor.open(source);
      const disabled = getDisabledCardIds(document.agents, getCardSwitches(document));
      const answer = await processor.send(disabled);
      if (!answer) throw new Error('The engine did not import the document.');
      this.ledger = processor.record(this.ledger, answer.bots, disabled).ledger;
      return { document, answer };
    } finally {
      vi.stubGlobal('fetch', send);
    }
  }
}

/**
 * Opens the data folder and the page of Ada, who imported all exports with the release of December
 * 2026. The caller removes the engine.
 */
export async function openEarlierImports(): Promise<{ engine: TestEngine; page: ImportingPage }> {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-imports-'));
  restoreRelease('imports-2026', folder);
  const engine = await TestEngine.start({ dataFolder: folder });
  const ledger = readFileSync(join(import.meta.dirname, 'ledger.json'), 'utf8');
  return { engine, page: new ImportingPage(engine, ledger) };
}
