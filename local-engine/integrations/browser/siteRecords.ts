import { readFileSync } from 'node:fs';
import { saveWhole } from './knownSites';
import { getSite } from './site';

/** Keeps something about each site. It is a file of the browser's profile, as the site's cookies are. */
export class SiteRecords<Value> {
  private readonly records = new Map<string, Value>();

  constructor(private readonly file: string) {
    try {
      this.records = new Map(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      // Nothing was saved yet.
    }
  }

  get = (address: string): Value | undefined => this.records.get(getSite(address));

  set(addresses: string[], value: Value): void {
    for (const address of addresses) this.records.set(getSite(address), value);
    this.save();
  }

  remove(...addresses: string[]): void {
    const removed = addresses.filter((address) => this.records.delete(getSite(address)));
    if (removed.length > 0) this.save();
  }

  private save(): void {
    saveWhole(this.file, JSON.stringify([...this.records]));
  }
}
