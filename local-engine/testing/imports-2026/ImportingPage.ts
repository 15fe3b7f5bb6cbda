/*
 * Runs the app's real import code in a test, with its requests sent to a `TestEngine`. Reviewed
 * imports and syncs both pass through `open`, which replaces the global `fetch` for as long as the
 * processor works. Each success stores a new ledger on the page, and the next call starts from it,
 * so the order of imports matters.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import {
  type CardSwitches,
  getCardSwitches,
  getDisabledCardIds,
} from '../../../src/migration/hub/cardSwitches';
import { ImportProcessor } from '../../../src/migration/service/ImportProcessor';
import type { ReviewDocument } from '../../../src/migration/service/types';
import { TestEngine } from '../../testEngine';
import { restoreRelease } from '../restoreRelease';
import { type Edition, type Export, type ExportName, exportsOf } from './exports';

/** A page that imports exports with the suggested choices. It keeps the ledger of its device. */
export class ImportingPage {
  constructor(
    public engine: TestEngine,
    public ledger: string | null = null,
  ) {}

  import = (name: ExportName, edition: Edition) => this.importExport(exportsOf[name](edition));

  /** `choose` changes the choices that the review suggests. */
  importExport = (
    source: Export,
    choose = (on: CardSwitches, _document: ReviewDocument): CardSwitches => on,
  ) =>
    this.open(source, async (processor, document) => {
      // The same list goes to the engine and into the ledger, so both agree on what was left out.
      // The ledger changes only after an answer, and a failed import keeps the old one.
      const disabled = getDisabledCardIds(
        document.agents,
        choose(getCardSwitches(document), document),
      );
      const answer = await processor.send(disabled);
      if (!answer) throw new Error('The engine did not import the document.');
      this.ledger = processor.record(this.ledger, answer.bots, disabled).ledger;
      return { document, answer };
    });

  /** Adds what is new, without a review. */
  sync = (source: Export) =>
    this.open(source, async (processor) => {
      const counts = await processor.sync();
      this.ledger = processor.record(this.ledger).ledger;
      return counts;
    });

  /**
   * The stub is global, so calls must not overlap.
   */
  private async open<Result>(
    source: Export,
    use: (processor: ImportProcessor, document: ReviewDocument) => Promise<Result>,
  ): Promise<Result> {
    const send = globalThis.fetch;
    vi.stubGlobal('fetch', (path: string, init?: RequestInit) => {
      // `TestEngine.fetch` calls the global `fetch` itself, with a full address. That call lands
      // here again and goes to the real function, which prevents an endless loop.
      if (!path.startsWith('/')) return send(path, init);
      // `TestEngine.fetch` spreads the headers and looks for `authorization` in lower case, so it
      // needs a plain object; `Headers` supplies the lower-case names.
      const headers = Object.fromEntries(new Headers(init?.headers));
      return this.engine.fetch(path, { ...init, headers });
    });
    try {
      const processor = new ImportProcessor(() => {});
      const { document } = await processor.open({ ...source, ledger: this.ledger, catalogue: [] });
      // Without `await`, the `finally` block would restore `fetch` before the work is done.
      return await use(processor, document);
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
