import { decodeText } from '../../engine/migration/decodeText';
import {
  type ImportPlatform,
  isMigrationDocument,
  type MigrationDocument,
} from '../../engine/migration/document';
import { packageToMigration } from '../../engine/migration/fromPackage';
import { ImportError } from '../../engine/migration/openZip';
import { readWholeDocument } from '../../engine/migration/readDocument';
import { attachPackageTeamGraph } from '../../engine/migration/teamGraph';
import { isZipBytes, ZIP_LIMITS } from '../../engine/migration/zip';
import { translate } from '../../i18n/translate';
import type { Listener } from '../converters/Conversion';
import {
  applyConnectorMatches,
  attachPackageConnections,
  type CatalogueEntry,
} from '../converters/connectorMatch';
import { convertExportZip } from '../converters/exportArchive';
import { readAgentExportText } from '../converters/textIntake';

export function readExportText(text: string, platform: ImportPlatform): MigrationDocument {
  const plain = text.replace(/^\uFEFF/, '').trim();
  if (plain.startsWith('{')) {
    try {
      const value: unknown = JSON.parse(plain);
      if (isMigrationDocument(value)) return readWholeDocument(value);
    } catch {
      // Other words may stand around the JSON.
    }
  }
  const { document, redaction } = readAgentExportText(text);
  return packageToMigration(document, platform, redaction);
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
  if (file.size > ZIP_LIMITS.archive) throw new ImportError(translate('mig.err_too_big'));
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (isZipBytes(bytes)) return convertExportZip(bytes, undefined, listener);
  try {
    return readExportText(decodeText(bytes), platform);
  } catch (error) {
    if (!partOfExport.test(file.name)) throw error;
    throw new ImportError(
      translate(
        'Это лишь один файл из экспорта. Перетащите сюда весь архив или папку, в которой он лежит.',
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
