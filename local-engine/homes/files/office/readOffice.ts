/*
 * Turns the bytes of a Word or Excel archive into plain text. The archive's directory is indexed
 * by name, and the main part found in it decides which reader runs. Both readers fetch their parts
 * through one function, which checks sizes and gives an empty string for an absent part. An error
 * on the way ends as null for the whole file.
 */
import { readEntryText, readZipDirectory, ZipError } from '../../../../src/engine/migration/zip';
import { readDocument } from './document';
import { readSheet, readStyles, readTexts } from './workbook';
import { attributeOf, readXml } from './xml';

/** The parts of a file by their names; an absent one is empty. */
type Read = (name: string) => Promise<string>;

/** Nobody else is answered while a part is read. */
const LARGEST_PART = 30_000_000;

async function readWord(read: Read): Promise<string> {
  const parts = ['document', 'footnotes', 'endnotes'].map((name) => read(`word/${name}.xml`));
  const texts = (await Promise.all(parts)).map(readDocument);
  return texts.filter(Boolean).join('\n\n');
}

async function readExcel(read: Read): Promise<string> {
  const [book, links, texts, styles] = await Promise.all(
    ['workbook.xml', '_rels/workbook.xml.rels', 'sharedStrings.xml', 'styles.xml'].map((name) =>
      read(`xl/${name}`),
    ),
  );
  // The workbook names its sheets but not where they lie: a sheet's id leads through this map to
  // its part.
  const places = new Map(
    [...readXml(links ?? '')].map((part) => [attributeOf(part, 'Id'), attributeOf(part, 'Target')]),
  );
  const parts = [...readXml(book ?? '')];
  const isFrom1904 = parts.some((part) => /^(1|true)$/.test(attributeOf(part, 'date1904') ?? ''));
  const known = { texts: readTexts(texts ?? ''), isMoment: readStyles(styles ?? ''), isFrom1904 };
  const sheets: string[] = [];
  for (const part of parts) {
    // A sheet's tag also comes as an end, which would read it a second time.
    if (part.name !== 'sheet' || part.isEnd) continue;
    const place = places.get(attributeOf(part, 'id')) ?? '';
    // "/xl/worksheets/a.xml" counts from the archive's root and loses its slash;
    // "worksheets/a.xml" counts from xl/ and gets it in front.
    const xml = await read(place.startsWith('/') ? place.slice(1) : `xl/${place}`);
    const rows = await readSheet(xml, known);
    if (rows) sheets.push(`[Sheet “${attributeOf(part, 'name')}”]\n${rows}`);
  }
  return sheets.join('\n\n');
}

/** The text of a file from Word or Excel; null for any other archive, and for one without text. */
export async function readOffice(content: Uint8Array): Promise<string | null> {
  const bytes = new Uint8Array(content);
  try {
    const entries = new Map(readZipDirectory(bytes).map((entry) => [entry.name, entry]));
    const read: Read = async (name) => {
      const entry = entries.get(name);
      // Thrown before anything is unpacked; the catch below then gives up the whole file, not this
      // part alone.
      if (entry && entry.size > LARGEST_PART) throw new ZipError('entry-too-large');
      return entry ? readEntryText(bytes, entry) : '';
    };
    if (entries.has('word/document.xml')) return (await readWord(read)) || null;
    return entries.has('xl/workbook.xml') ? (await readExcel(read)) || null : null;
  } catch {
    return null;
  }
}
