import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { hashOf } from '../../base/ids';
import type { FormField } from '../../integrations/browser/page/fields';
import { isRenewed } from '../../integrations/browser/press';
import {
  dropOldest,
  hasCounted,
  holdsTexts,
  type Reading,
} from '../../integrations/browser/sameWords';
import {
  isAnswerLabel,
  isEndingLabel,
  isSensitiveLabel,
} from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import { isReplaced } from '../../integrations/browser/wordOrder';
import type { Turn } from '../turn/turn';
import { saysAll } from './agreedQuestion';
import type { Details, PageStep } from './browserApprovals';
import type { SeenPage } from './browserSteps';

/** How long a clock needs to move on. */
const CLOCK_MS = 1100;

export const hashField = ([name, value]: FormField): FormField => [name, hashOf(value)];

type ReadStep = () => Promise<PageStep>;

export const readDetails = async (step: PageStep): Promise<Details> =>
  (await step.readDetails?.()) ?? { lines: [] };

interface Places {
  before: Reading;
  now: Reading;
  readAgain: ReadStep;
  isCounter?: ((word: string, other: string, text: string) => boolean) | undefined;
  isWhole?: boolean | undefined;
}

/** Whether what stood around an element still does, apart from what goes on by itself. */
async function isSamePlace({ before, now, readAgain, ...options }: Places): Promise<boolean> {
  if (holdsTexts(now, before, options)) return true;
  await wait(CLOCK_MS);
  const { place: later = '' } = await readDetails(await readAgain());
  return holdsTexts(now, before, { ...options, later });
}

interface AgreedStep {
  step: PageStep;
  details: Details;
  page: SeenPage | undefined;
  readAgain: ReadStep;
}

/** Whether a press needs all that stands around it, and whether it is as serious as an order. */
function readKind(step: PageStep, { isEntry, isBuying, hasText }: Details) {
  const label = String(step.values?.label ?? '');
  // What they do stands above them.
  const isAboutAll = [isAnswerLabel, isEndingLabel, saysAll].some((says) => says(label));
  const isText = hasText || /^(?:write|file)$/.test(step.deed);
  // Others write on while somebody reads the card of a message.
  const isMessage = isText && !isEntry && !isBuying && !isAboutAll;
  const isSerious = !isMessage && (isBuying || isSensitiveLabel(label, 'button'));
  return { isMessage, isSerious, isWhole: isEntry || isAboutAll || isSerious };
}

/**
 * Whether a press still sends what it would have sent when its card was written, also what nobody sees. In the
 * same document all must be the same, apart from what goes on by itself.
 */
async function sendsTheSame(
  tab: Tab,
  { step, details, page, readAgain }: AgreedStep & { page: SeenPage },
): Promise<boolean> {
  // Apps for letters note in a hidden field where they have saved the draft.
  const { isMessage } = readKind(step, details);
  const select = (fields: FormField[]) => fields.filter(([name]) => name === '' || !isMessage);
  const now = select(details.hidden ?? []);
  const before = page.hidden ? select(page.hidden) : now.map(hashField);
  const isNew = page.documentId !== tab.documentId;
  // Pages add fields late, such as an id of their visitor.
  const hasChanged = (part: FormField) => {
    const same = before.filter(([name]) => name === part[0]);
    const [, value] = hashField(part);
    const isOther = same.length > 0 && same.every((one) => one[1] !== value);
    return isOther && !(isNew && isRenewed(part, Date.now()));
  };
  if (before.some(([name]) => !now.some((one) => one[0] === name))) return false;
  if (!now.some(hasChanged)) return true;
  await wait(CLOCK_MS);
  const later = select((await readDetails(await readAgain())).hidden ?? []);
  return !now.some((part, at) => hasChanged(part) && part[1] === later[at]?.[1]);
}

/**
 * Whether a step is done where its card has said. Where it needs all that stands there, the card would say
 * the same now, apart from what goes on by itself. Else numbers may have counted, and texts may have come.
 */
export async function isAgreedPlace(
  { w }: Turn,
  tab: Tab,
  { step, details, page, readAgain }: AgreedStep,
): Promise<boolean> {
  if (!page) return true;
  // The bot has put something else under the card since, such as another part of a document.
  if (page.documentId === tab.documentId && page.stepCount !== tab.stepCount) return false;
  if (page.frames && !isDeepStrictEqual(await tab.listFrames(), page.frames)) return false;
  if (!(await sendsTheSame(tab, { step, details, page, readAgain }))) return false;
  if (tab.url !== page.url && (await tab.readEntry()) !== page.entry) return false;
  const { place = '', around = [] } = details;
  const { isMessage, isWhole } = readKind(step, details);
  const shown = page.place ?? '';
  const before = { text: isMessage ? dropOldest(shown, place) : shown, at: page.readAt };
  const now = { text: place, at: w.clock.now() };
  // How many letters are unread, for example. If the page was loaded again, "Lesson 6" can have taken the
  // place of "Lesson 5".
  const mayCount = !isWhole && step.deed === 'press' && page.documentId === tab.documentId;
  // "Bike 17" is a name, and "Letters (17)" or "17 letters" none.
  const names = around.filter(Boolean);
  const isName = (word: string, text: string) => !word.startsWith('(') && names.includes(text);
  const mayChange = (word: string, other: string, text: string) =>
    step.onlyOpens === true || (hasCounted(word, other) && !isName(word, text));
  const isCounter = mayCount ? mayChange : undefined;
  return isSamePlace({ before, now, readAgain, isCounter, isWhole });
}

/** What a step was when it began. The page has to leave it like that until the press. */
export interface StepFacts {
  /** Whether the user has agreed to it, with a card or for longer. */
  needsYes: boolean;
  exact: string;
  /** A form can have taken them from what was filled in. */
  headings: string;
  /** The words on the pressed button. */
  words: string[];
  place: Reading;
  isSerious: boolean;
}

export function makeFacts(step: PageStep, details: Details, needsYes: boolean): StepFacts {
  const { lines, compared = lines, headings = [], place: text = '' } = details;
  const { isSerious } = readKind(step, details);
  const exact = JSON.stringify([step.deed, step.receivers, compared]);
  const words = (needsYes && step.words?.match(/\p{L}+/gu)) || [];
  const place = { text, at: Date.now() };
  return { needsYes, exact, headings: headings.join(' '), words, place, isSerious };
}

/** What needs no yes may stand in a page that changes all the time. */
export const readFacts = async (step: PageStep, needsYes: boolean): Promise<StepFacts> =>
  makeFacts(step, needsYes ? await readDetails(step) : { lines: [] }, needsYes);

/** Whether a step is still the same now that the mouse is there. */
export async function isSamePress(before: StepFacts, readAgain: ReadStep): Promise<boolean> {
  const now = await readFacts(await readAgain(), before.needsYes);
  if (now.exact !== before.exact || now.headings !== before.headings) return false;
  // "Following" can become "Unfollow" under the mouse, while others only say more there.
  if (isReplaced(before.words, now.words)) return false;
  const [words, others] = [before, now].map(({ place }) => place.text.split(/\s/));
  return (
    !isReplaced(words ?? [], others ?? []) ||
    isSamePlace({ before: before.place, now: now.place, readAgain })
  );
}
