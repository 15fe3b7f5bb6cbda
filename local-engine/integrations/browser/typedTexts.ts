import { decodeAddress, isLongText } from './addressText';
import { type FormField, nameControl, readPress } from './press';
import { listBodyValues } from './requestBody';
import { isTooLong, type SentRequest } from './sentRequest';
import type { Tab } from './tab';

/** What a request contains of the texts that the bot has typed and nobody has agreed to. */
export interface OpenTexts {
  /** The conversation that has typed the latest of them. */
  threadId: string;
  /** Whether one was typed elsewhere than in a search field. */
  isEntry: boolean;
  /** Whether they are long enough to reveal something, also in a search. */
  isLong: boolean;
}

interface TypedText {
  threadId: string;
  tab: Tab;
  documentId: string;
  ref: string;
  control: string;
  name: string;
  text: string;
  /** The text as `simplify()` returns it. */
  simplified: string;
  isPassword: boolean;
  /** Search fields send what is typed there, which is expected. */
  isSearch: boolean;
  /** The user has agreed to send the text, or has changed the field since. */
  isApproved: boolean;
}

/** A longer text in a password field is something else, which a page wants to hide there. */
export const isPasswordText = (text: string): boolean => text.length <= 64;

const MAX_TEXTS = 300;
/** A shorter text is also part of a password or token by chance. */
const MIN_PART_LENGTH = 6;
const MIN_PHRASE_LENGTH = 20;

/** Pages change the spaces, punctuation and letter case of what is typed. */
const simplify = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{N}\p{S}]+/gu, '');

/** Whether a page sends a typed text or a part of it. Short texts are only found as a whole. */
function isPartOf(typed: string, value: string): boolean {
  const [short, long] = [typed, value].sort((a, b) => a.length - b.length) as [string, string];
  return (
    short !== '' && (short === long || (short.length >= MIN_PART_LENGTH && long.includes(short)))
  );
}

/** Numbers and short words also occur elsewhere, so they only count as long as their page is open. */
const isRecognisable = ({ simplified, tab, documentId }: TypedText): boolean =>
  simplified.length >= MIN_PART_LENGTH || (simplified !== '' && tab.documentId === documentId);

/** Remembers what a bot has typed or chosen in the pages of its browser. */
export class TypedTexts {
  private list: TypedText[] = [];
  /** Called before a page gets a text that is long enough to reveal something. */
  onLongText: () => Promise<void> = async () => {};
  /** Resolves once it is known which fields a person has changed. */
  settled: Promise<unknown> = Promise.resolve();

  /** Call it before the page gets the text, because the page can react to it at once. */
  async add(threadId: string, tab: Tab, ref: unknown, text: string): Promise<void> {
    const press = await readPress(await tab.findElement(ref), true);
    const { typedField } = press;
    const entry = {
      threadId,
      tab,
      documentId: tab.documentId,
      ref: String(ref),
      control: nameControl(press, tab.page.url()),
      name: typedField?.name ?? '',
      text,
      simplified: simplify(text),
      isPassword: typedField?.isPassword === true && isPasswordText(text),
      isSearch: typedField?.isSearch === true,
      isApproved: false,
    };
    const hadLongText = this.hasLongText;
    this.list = [...this.list, entry].slice(-MAX_TEXTS);
    if (!hadLongText && this.hasLongText) await this.onLongText();
  }

  /** Whether the texts to which nobody has agreed are long enough to reveal something. */
  get hasLongText(): boolean {
    const texts = this.listOpen().map(({ text }) => text);
    return texts.some(isLongText) || isLongText(texts.join(' '));
  }

  /** Returns whether the bot has typed a value, or a part of it, outside of password fields. */
  has(value: string): boolean {
    const wanted = simplify(value);
    return this.list.some((one) => !one.isPassword && isPartOf(one.simplified, wanted));
  }

  /** Returns what a request contains of the texts to which nobody has agreed. */
  findOpen(sent: SentRequest): OpenTexts {
    const found = this.findIn(sent);
    const texts: string[] = [];
    for (const { text } of found.toSorted((a, b) => b.text.length - a.text.length))
      if (!texts.some((one) => one.includes(text))) texts.push(text);
    return {
      threadId: found.at(-1)?.threadId ?? '',
      isEntry: found.some(({ isSearch }) => !isSearch),
      isLong: isLongText(texts.join(' ')),
    };
  }

  /** Call it when the user has agreed to send a request. */
  approveIn(sent: SentRequest): void {
    for (const one of this.findIn(sent)) one.isApproved = true;
  }

  /**
   * Call it when a person types in a page. What the bot has written in that field is now theirs.
   * Calls back with the field.
   */
  approveFocused(tab: Tab, onEntry: (control: string) => void): void {
    const open = this.listFor(tab).filter(({ isApproved }) => !isApproved);
    const changes = open.map(async (one) => {
      const field = await tab.findElement(one.ref);
      if (!(await field.evaluate((element) => element.matches(':focus, :focus-within')))) return;
      one.isApproved = true;
      onEntry(one.control);
    });
    if (changes.length > 0) this.settled = Promise.allSettled(changes);
  }

  /**
   * Returns what a card about the page does not show yet: the fields that the bot has filled in
   * since the page was loaded, and texts that are no longer in them. The page may still send these.
   */
  async readUnshown(tab: Tab, shown: FormField[], replacedRef: unknown) {
    const typed = this.listFor(tab);
    const refs = new Set(typed.map(({ ref }) => ref));
    refs.delete(String(replacedRef));
    const fields = (await Promise.all([...refs].map((ref) => readField(tab, ref))))
      .filter((field) => field !== null)
      .filter(([name, value]) => !shown.some((one) => one[0] === name && one[1] === value));
    const shownTexts = [...shown, ...fields].map(([, value]) => simplify(value));
    const earlier: FormField[] = [];
    for (const { name, text, simplified, isPassword, isApproved } of typed) {
      if (isPassword || isApproved || simplified === '') continue;
      if (shownTexts.some((one) => one.includes(simplified))) continue;
      earlier.push([name, text]);
      shownTexts.push(simplified);
    }
    return { fields, earlier };
  }

  hasOpen(tab: Tab): boolean {
    return this.listFor(tab).some(({ isApproved, text }) => !isApproved && text !== '');
  }

  /** Call it when the user has agreed to a card with all texts of the page. */
  approve(tab: Tab): void {
    for (const one of this.listFor(tab)) one.isApproved = true;
  }

  private listOpen(): TypedText[] {
    return this.list.filter((one) => !one.isApproved && isRecognisable(one));
  }

  private findIn(sent: SentRequest): TypedText[] {
    const open = this.listOpen();
    // Most requests only read something, and few typed texts are long enough to matter there.
    if (open.length === 0 || (sent.method === 'GET' && !this.hasLongText)) return [];
    if (isTooLong(sent)) return open;
    const { pathname, search } = new URL(sent.url);
    const parts = [decodeAddress(pathname), ...listBodyValues(search.slice(1))];
    const values = [...new Set([...parts, ...listBodyValues(sent.body)].map(simplify))];
    // A single word of a long text also occurs in other addresses.
    const minLength = sent.method === 'GET' ? MIN_PHRASE_LENGTH : 0;
    return open.filter(({ simplified }) =>
      values.some(
        (value) =>
          value.length >= Math.min(minLength, simplified.length) && isPartOf(simplified, value),
      ),
    );
  }

  private listFor(tab: Tab): TypedText[] {
    return this.list.filter(({ documentId }) => documentId === tab.documentId);
  }
}

/** Returns the name and the value of a field, or null if it is empty or no longer there. */
async function readField(tab: Tab, ref: string): Promise<FormField | null> {
  const press = await tab
    .findElement(ref)
    .then((field) => readPress(field, true))
    .catch(() => null);
  const { name = '', value = '' } = press?.typedField ?? {};
  return value ? [name, value] : null;
}
