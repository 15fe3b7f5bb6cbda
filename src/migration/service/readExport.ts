import { overallCoverage } from '../../engine/migration/buildDocument';
import { withSkippedItems } from '../../engine/migration/coverage';
import { decodeText } from '../../engine/migration/decodeText';
import {
  type ImportPlatform,
  isMigrationDocument,
  type MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { ImportError, zipErrorText } from '../../engine/migration/openZip';
import { packageToMigration } from '../../engine/migration/packageToMigration';
import { readDocumentWithChats } from '../../engine/migration/readDocument';
import { attachPackageTeamGraph } from '../../engine/migration/teamGraph';
import { isZipBytes, ZIP_LIMITS, ZipError } from '../../engine/migration/zip';
import { translate } from '../../i18n/translate';
import type { Listener } from '../converters/Conversion';
import {
  applyConnectorMatches,
  attachPackageConnections,
  type CatalogueEntry,
} from '../converters/connectorMatch';
import { convertExportZip } from '../converters/exportArchive';
import type { AgentExportSummary } from '../converters/grokBot';
import { readAgentExportText } from '../converters/textIntake';

/** A package has room for so many skills and routines of each agent: what stayed outside is told. */
function withoutUnpacked(
  document: MigrationDocument,
  told: Pick<AgentExportSummary, 'agents' | 'skills' | 'routines'>,
): MigrationDocument {
  const categories = { ...document.coverage.categories };
  for (const list of ['skills', 'routines'] as const) {
    const held = told.agents.reduce((sum, agent) => sum + agent[list], 0);
    categories[list] = withSkippedItems(categories[list], Math.max(0, held - told[list]));
  }
  const coverage = { ...document.coverage, categories, overall: overallCoverage(categories) };
  return { ...document, coverage };
}

export function readExportText(text: string, platform: ImportPlatform): MigrationDocument {
  const plain = text.replace(/^\uFEFF/, '').trim();
  if (plain.startsWith('{')) {
    try {
      const value: unknown = JSON.parse(plain);
      if (isMigrationDocument(value)) return readDocumentWithChats(value);
    } catch {
      // Other words may stand around the JSON.
    }
  }
  const { document, redaction, ...told } = readAgentExportText(text);
  const read = packageToMigration(document, platform, redaction);
  return told.sourceLabel === 'Grok Bot export' ? withoutUnpacked(read, told) : read;
}

export interface ExportSource {
  file?: File;
  text?: string;
  platform: ImportPlatform;
}

/** What an unpacked export consists of. Alone none of them tells whose it is. */
const partOfExport = /^(?:conversations|users?|memories|projects|prod-grok-backend)\b.*\.json$/i;

/** Reads whatever the user hands over. What it gives may still hold secrets. */
export async function readExport(
  { file, text = '', platform }: ExportSource,
  listener?: Listener,
): Promise<MigrationDocument> {
  if (!file) return readExportText(text, platform);
  if (file.size > ZIP_LIMITS.archive) {
    throw new ImportError(zipErrorText(new ZipError('archive-too-large')));
  }
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (isZipBytes(bytes)) return convertExportZip(bytes, undefined, listener);
  try {
    return readExportText(decodeText(bytes), platform);
  } catch (error) {
    if (!partOfExport.test(file.name)) throw error;
    throw new ImportError(
      translate(
        'Это лишь один файл из экспорта. Перетащи сюда весь архив или папку, в которой он лежит.',
      ),
    );
  }
}

/** What can be told only from the whole document. Safe to repeat. */
export function finishMigrationDocument(
  document: MigrationDocument,
  catalogue: CatalogueEntry[],
): void {
  attachPackageConnections(document);
  attachPackageTeamGraph(document);
  applyConnectorMatches(document, catalogue);
}
