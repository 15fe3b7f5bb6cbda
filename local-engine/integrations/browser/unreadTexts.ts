import { join } from 'node:path';
import { normalizeSpaces } from './page/dom';
import type { FormField } from './page/fields';
import { SiteRecords } from './siteRecords';

/**
 * What a bot has written on the sites of a browser, and nobody has agreed to send. Sites keep drafts, so
 * another tab can show them too, also after a restart.
 */
export class UnreadTexts {
  private readonly texts: SiteRecords<FormField[]>;

  /** `folder` is the browser's profile folder. It may not exist yet. */
  constructor(folder: string) {
    this.texts = new SiteRecords(join(folder, 'unread-texts'));
  }

  list = (address: string): FormField[] => this.texts.get(address) ?? [];

  /** Returns those that are not among these fields. An editor can hold more line breaks than were written. */
  listOthers(addresses: string[], fields: FormField[]): FormField[] {
    const toLine = (field: FormField) => normalizeSpaces(String(field));
    const lines = new Set(fields.map(toLine));
    // A page and its frame can have the same text.
    const found = new Map(addresses.flatMap(this.list).map((field) => [toLine(field), field]));
    return [...found].flatMap(([line, field]) => (lines.has(line) ? [] : [field]));
  }

  add(addresses: string[], fields: FormField[]): void {
    if (fields.length === 0) return;
    for (const address of addresses)
      this.texts.set([address], [...this.listOthers([address], fields), ...fields]);
  }

  /** Call it once the user has agreed to send these texts. */
  remove(addresses: string[], fields: FormField[] = []): void {
    for (const address of addresses) {
      const left = this.listOthers([address], fields);
      if (left.length < this.list(address).length) this.texts.set([address], left);
    }
  }
}
