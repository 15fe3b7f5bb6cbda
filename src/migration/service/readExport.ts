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
import type { ConversionListener } from '../converters/Conversion';
import {
  applyConnectorMatches,
  attachPackageConnections,
  type CatalogueEntry,
} from '../converters/connectorMatch';
import { convertExportZip } from '../converters/convertExportZip';
import type { AgentExportSummary } from '../converters/grokBot';
import { readAgentExportText } from '../converters/readAgentExportText';

/**
 * Adds skills and routines that did not fit into a package to the coverage report, so that the
 * user learns what is missing.
 */
function countSkippedItems(
  document: MigrationDocument,
  summary: Pick<AgentExportSummary, 'agents' | 'skills' | 'routines'>,
): MigrationDocument {
  const categories = { ...document.coverage.categories };
  for (const list of ['skills', 'routines'] as const) {
    const total = summary.agents.reduce((sum, agent) => sum + agent[list], 0);
    categories[list] = withSkippedItems(categories[list], Math.max(0, total - summary[list]));
  }
  const coverage = { ...document.coverage, categories, overall: overallCoverage(categories) };
  return { ...document, coverage };
}

export function readExportText(text: string, platform: ImportPlatform): MigrationDocument {
  const cleaned = text.replace(/^\uFEFF/, '').trim();
  if (cleaned.startsWith('{')) {
    try {
      const value: unknown = JSON.parse(cleaned);
      if (isMigrationDocument(value)) return readDocumentWithChats(value);
    } catch {
      // The JSON may be surrounded by other text, which the next parser accepts.
    }
  }
  const { document, redaction, ...summary } = readAgentExportText(text);
  const read = packageToMigration(document, platform, redaction);
  return summary.sourceLabel === 'Grok Bot export' ? countSkippedItems(read, summary) : read;
}

export interface ExportSource {
  file?: File;
  text?: string;
  platform: ImportPlatform;
}

/**
 * Matches single files of an unpacked export. One file alone does not show which assistant it
 * comes from, so the user has to select the whole export.
 */
const exportPartPattern =
  /^(?:conversations|users?|memories|projects|prod-grok-backend)\b.*\.json$/i;

/** Reads an export in any supported format. The result may still contain secrets. */
export async function readExport(
  { file, text = '', platform }: ExportSource,
  listener?: ConversionListener,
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
    if (!exportPartPattern.test(file.name)) throw error;
    throw new ImportError(
      translate(
        'Это лишь один файл из экспорта. Перетащи сюда весь архив или папку, в которой он лежит.',
      ),
    );
  }
}

/** Adds the data that can only be determined from the whole document. Safe to repeat. */
export function finishMigrationDocument(
  document: MigrationDocument,
  catalogue: CatalogueEntry[],
): void {
  attachPackageConnections(document);
  attachPackageTeamGraph(document);
  applyConnectorMatches(document, catalogue);
}
