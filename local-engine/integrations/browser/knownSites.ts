import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getSite, isLocalSite } from './site';

/** Only a whole file takes the place of the last one, also if the power fails. */
export function saveWhole(file: string, text: string): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, text, { mode: 0o600, flush: true });
  renameSync(`${file}.new`, file);
}

/** Stands for all sites. */
const ALL = '*';

/** What stands beside a code for a phone, but neither "Scandinavia" nor "point and shoot camera". */
const phoneCode =
  /\bQR|(?<!\p{L})(?:e?scan(?!d|ia)|скан(?!д)|отскан)|(?:point your|richte|apunt|pointez|навед)[\p{L}’' ]{1,30}(?:camera|kamera|c[áa]mara|caméra|appareil|камер)/iu;

/**
 * The sites on which the user of a browser may be known, for example because they have signed in.
 * The list is a file of the browser's profile and ends with it.
 */
export class KnownSites {
  private readonly file: string;
  private readonly sites: Set<string>;
  /** Where a page has yet to tell whether its address is for everybody. */
  private readonly doubted = new Set<string>();
  /** Where a page has shown a code for signing in by phone. */
  private readonly withCode = new Set<string>();
  /** What was found in the local network since the engine has started. */
  private readonly local = new Set<string>();
  /** Of which sites a person has seen a page. */
  private readonly seen = new Set<string>();

  /** `folder` is the browser's profile folder. It may not exist yet. */
  constructor(folder: string) {
    this.file = join(folder, 'known-sites');
    const text = existsSync(this.file) ? readFileSync(this.file, 'utf8') : '';
    // Where people have signed in with a profile whose list is missing or lost, nobody knows.
    const isLost = text === '' && existsSync(folder);
    this.sites = new Set(isLost ? [ALL] : text.split('\n').filter(Boolean));
  }

  /** Whether the user may be known on the site of an address. */
  has = async (address: string): Promise<boolean> =>
    this.doubted.has(getSite(address)) || this.isSure(address);

  /** Like `has()`, but not if a page has yet to tell. */
  async isSure(address: string): Promise<boolean> {
    const site = getSite(address);
    // A page without an address acts in the name of the one that has opened it.
    if (site === '' || this.sites.has(ALL) || this.sites.has(site)) return true;
    // While the network is away, nobody finds its name. Another network can give a wrong answer for good.
    const isLocal = this.local.has(site) || (await isLocalSite(address));
    if (isLocal) this.local.add(site);
    return isLocal;
  }

  add(...addresses: string[]): void {
    const { size } = this.sites;
    for (const address of addresses) if (/^https?:/.test(address)) this.sites.add(getSite(address));
    if (this.sites.size > size) this.save();
  }

  doubt(...addresses: string[]): void {
    for (const address of addresses) this.doubted.add(getSite(address));
  }

  settle(...addresses: string[]): void {
    for (const address of addresses) this.doubted.delete(getSite(address));
  }

  save(): void {
    saveWhole(this.file, `${[...this.sites].join('\n')}\n`);
  }

  /** Call it with the text of each page that is read. */
  noteText(address: string, text: string): void {
    if (!phoneCode.test(text)) return;
    this.withCode.add(getSite(address));
    this.noteScan(address);
  }

  /** Call it if a person sees a page, whether live or in a picture. */
  noteSeen(address: string): void {
    this.seen.add(getSite(address));
    this.noteScan(address);
  }

  /** Whoever sees such a code can sign in without a press here. */
  private noteScan(address: string): void {
    const site = getSite(address);
    if (this.withCode.has(site) && this.seen.has(site)) this.add(address);
  }
}
