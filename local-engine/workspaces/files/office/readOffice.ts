import { readEntryText, readZipDirectory, ZipError } from '../../../../src/engine/migration/zip';
import { readWordDocument } from './wordDocument';
import { readSharedStrings, readSheet, readStyles } from './workbook';
import { getAttribute, readXml } from './xml';

/** Reads a part of the archive by its name. Returns an empty string if the part is missing. */
type ReadPart = (name: string) => Promise<string>;

/** Larger parts are not read, because parsing them would block the process for too long. */
const MAX_PART_BYTES = 30_000_000;

async function readWord(read: ReadPart): Promise<string> {
  const parts = ['document', 'footnotes', 'endnotes'].map((name) => read(`word/${name}.xml`));
  const texts = (await Promise.all(parts)).map(readWordDocument);
  return texts.filter(Boolean).join('\n\n');
}

async function readExcel(read: ReadPart): Promise<string> {
  const [workbook, relations, texts, styles] = await Promise.all(
    ['workbook.xml', '_rels/workbook.xml.rels', 'sharedStrings.xml', 'styles.xml'].map((name) =>
      read(`xl/${name}`),
    ),
  );
  const partPaths = new Map(
    [...readXml(relations ?? '')].map((part) => [
      getAttribute(part, 'Id'),
      getAttribute(part, 'Target'),
    ]),
  );
  const parts = [...readXml(workbook ?? '')];
  const isFrom1904 = parts.some((part) => /^(1|true)$/.test(getAttribute(part, 'date1904') ?? ''));
  const context = {
    sharedStrings: readSharedStrings(texts ?? ''),
    isDate: readStyles(styles ?? ''),
    isFrom1904,
  };
  const sheets: string[] = [];
  for (const part of parts) {
    if (part.name !== 'sheet' || part.isEnd) continue;
    const path = partPaths.get(getAttribute(part, 'id')) ?? '';
    const xml = await read(path.startsWith('/') ? path.slice(1) : `xl/${path}`);
    const rows = await readSheet(xml, context);
    if (rows) sheets.push(`[Sheet “${getAttribute(part, 'name')}”]\n${rows}`);
  }
  return sheets.join('\n\n');
}

/**
 * Returns the text of a Word or Excel file, or null for other archives and for files without
 * text.
 */
export async function readOffice(content: Uint8Array): Promise<string | null> {
  const bytes = new Uint8Array(content);
  try {
    const entries = new Map(readZipDirectory(bytes).map((entry) => [entry.name, entry]));
    const read: ReadPart = async (name) => {
      const entry = entries.get(name);
      if (entry && entry.size > MAX_PART_BYTES) throw new ZipError('entry-too-large');
      return entry ? readEntryText(bytes, entry) : '';
    };
    if (entries.has('word/document.xml')) return (await readWord(read)) || null;
    return entries.has('xl/workbook.xml') ? (await readExcel(read)) || null : null;
  } catch {
    return null;
  }
}
