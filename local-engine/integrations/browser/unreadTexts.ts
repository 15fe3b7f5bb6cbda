import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { saveWhole } from './knownSites';
import { normalizeSpaces } from './page/dom';
import type { FormField } from './page/fields';
import { getSite } from './site';

/**
 * What a bot has written on the sites of a browser, and nobody has agreed to send. Sites keep drafts, so
 * another tab can show them too, also after a restart: the list is a file of the browser's profile.
 */
export class UnreadTexts {
  private readonly file: string;
  private readonly texts = new Map<string, FormField[]>();

  /** `folder` is the browser's profile folder. It may not exist yet. */
  constructor(folder: string) {
    this.file = join(folder, 'unread-texts');
    try {
      this.texts = new Map(JSON.parse(readFileSync(this.file, 'utf8')));
    } catch {
      // The bot has not written anything yet.
    }
  }

  list = (address: string): FormField[] => this.texts.get(getSite(address)) ?? [];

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
      this.save(address, [...this.listOthers([address], fields), ...fields]);
  }

  /** Call it once the user has agreed to send these texts. */
  remove(addresses: string[], fields: FormField[] = []): void {
    for (const address of addresses) {
      const left = this.listOthers([address], fields);
      if (left.length < this.list(address).length) this.save(address, left);
    }
  }

  private save(address: string, fields: FormField[]): void {
    this.texts.set(getSite(address), fields);
    saveWhole(this.file, JSON.stringify([...this.texts]));
  }
}
