import { type FormField, readPress } from './press';
import type { Tab } from './tab';

interface TypedText {
  documentId: string;
  ref: string;
  name: string;
  text: string;
  /** The text as `simplify()` returns it. */
  simplified: string;
  isPassword: boolean;
  /** The user has read the text on a card and agreed to send it. */
  isApproved: boolean;
}

/** A longer text in a password field is something else, which a page wants to hide there. */
export const isPasswordText = (text: string): boolean => text.length <= 64;

const MAX_TEXTS = 300;
/** A shorter text is also part of a password or token by chance. */
const MIN_PART_LENGTH = 6;

/** Pages change the spaces, punctuation and letter case of what is typed. */
const simplify = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{N}\p{S}]+/gu, '');

/** Remembers what a bot has typed or chosen in the pages of its browser. */
export class TypedTexts {
  private list: TypedText[] = [];

  /** Call it before the page gets the text, because the page can react to it at once. */
  async add(tab: Tab, ref: unknown, text: string): Promise<void> {
    const { typedField } = await readPress(await tab.findElement(ref), true);
    const entry = {
      documentId: tab.documentId,
      ref: String(ref),
      name: typedField?.name ?? '',
      text,
      simplified: simplify(text),
      isPassword: typedField?.isPassword === true && isPasswordText(text),
      isApproved: false,
    };
    this.list = [...this.list, entry].slice(-MAX_TEXTS);
  }

  /** Returns whether the bot has typed a value, or a part of it, outside of password fields. */
  has(value: string): boolean {
    const wanted = simplify(value);
    return this.list.some(({ simplified: typed, isPassword }) => {
      if (isPassword || typed === '') return false;
      const [short, long] = [typed, wanted].sort((a, b) => a.length - b.length) as [string, string];
      return short === long || (short.length >= MIN_PART_LENGTH && long.includes(short));
    });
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

  /** Call it when the user has agreed to a card with all texts of the page. */
  approve(tab: Tab): void {
    for (const one of this.listFor(tab)) one.isApproved = true;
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
