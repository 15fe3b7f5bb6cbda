import { setTimeout as wait } from 'node:timers/promises';
import {
  dropOldest,
  hasCounted,
  holdsTexts,
  type Reading,
} from '../../integrations/browser/sameWords';
import type { Tab } from '../../integrations/browser/tab';
import { isReplaced } from '../../integrations/browser/wordOrder';
import type { Turn } from '../turn/turn';
import { saysAll } from './agreedQuestion';
import type { Details, PageStep } from './browserApprovals';
import type { SeenPage } from './browserSteps';

/** How long a clock needs to move on. */
const CLOCK_MS = 1100;

type ReadStep = () => Promise<PageStep>;

export const readDetails = async (step: PageStep): Promise<Details> =>
  (await step.readDetails?.()) ?? { lines: [] };

interface Places {
  before: Reading;
  now: Reading;
  readAgain: ReadStep;
  isCounter?: typeof hasCounted | undefined;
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

/** Whether a step is done where its card has said. */
export async function isAgreedPlace(
  { w }: Turn,
  tab: Tab,
  { step, details, page, readAgain }: AgreedStep,
): Promise<boolean> {
  if (!page) return true;
  if (tab.url !== page.url && (await tab.readEntry()) !== page.entry) return false;
  const { place = '', shownPlace = '', isEntry, isBuying, hasText } = details;
  // Others write on while somebody reads the card of a message.
  const isMessage = !isEntry && !isBuying && (hasText || step.deed === 'write');
  const shown = page.place ?? '';
  const before = { text: isMessage ? dropOldest(shown, place) : shown, at: page.readAt };
  const now = { text: place, at: w.clock.now() };
  const isForAll = saysAll(String(step.values?.label ?? ''));
  // How many letters are unread, for example, only matters for what cannot be taken back. If the page was
  // loaded again, "Lesson 6" can have taken the place of "Lesson 5".
  const isCount =
    !isEntry &&
    step.deed === 'press' &&
    !isBuying &&
    !isForAll &&
    page.documentId === tab.documentId;
  const isCounter = isCount ? (step.onlyOpens ? () => true : hasCounted) : undefined;
  const isWhole = (isEntry || isForAll) && shownPlace === place;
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
}

export function makeFacts(
  step: PageStep,
  { lines, compared = lines, headings = [], place: text = '' }: Details,
  needsYes: boolean,
): StepFacts {
  const exact = JSON.stringify([step.deed, step.receivers, compared]);
  const words = (needsYes && step.words?.match(/\p{L}+/gu)) || [];
  const place = { text, at: Date.now() };
  return { needsYes, exact, headings: headings.join(' '), words, place };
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
