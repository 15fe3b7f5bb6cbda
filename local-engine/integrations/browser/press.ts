import type { ElementHandle, Locator, Page } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import { listWay } from './addressText';
import { evaluateIsolated, type PageScript } from './evaluateIsolated';
import type { Press } from './page/describePress';
import type { FormField } from './page/fields';
import { PAGE_TIMEOUT_MS } from './readPage';
import { isOrderLabel, isRefusal, isSensitiveLabel, setsView } from './sensitiveLabels';
import { whileThere } from './whileThere';

/** For texts to the user, after secrets were hidden in the label. */
export const shortenLabel = (label: string): string =>
  label.length > 80 ? `${label.slice(0, 79)}…` : label;

/** Whether a button or link says that it buys, sends, deletes or does something as serious. */
export function isSerious({
  labels,
  link,
  form,
}: Pick<Press, 'labels' | 'link' | 'form'>): boolean {
  const kind = form?.isSearch ? 'search' : link ? 'link' : 'button';
  return labels.some((label) => isSensitiveLabel(label, kind));
}

/**
 * Whether a button only closes an offer or sets what a page shows, although its words may say more. Where
 * the user is known, they could mean it.
 */
export const isHarmless = ({ labels, isInView }: Press): boolean =>
  labels.some(isRefusal) || (isInView && labels.some(setsView));

/** But not `pageToken`, which leads to the next page. */
const forgeryCodes =
  /nonce|csrf|xsrf|sesskey|(?<!(?:continuation|next|page|sync)[-_]?)token|tok$|authenticator|(?:form|post)_?key|^auth$/i;

/** Some forums and content managers give them a random name for each session. */
const randomName = /^(?=.*\d)(?=.*[a-f])[\da-f]{7,}$/i;

/** Whether a parameter or a hidden field only proves that its page was open. */
const isForgeryCode = ([name, value]: FormField): boolean =>
  value !== '' &&
  (randomName.test(name) ||
    forgeryCodes.test(name) ||
    (/hash$/i.test(name) && /^[\da-f]+$/i.test(value)));

const listParameters = (query: string): FormField[] => [
  ...new URLSearchParams(query.replaceAll(';', '&')),
];

/**
 * Whether an address changes something although it is opened like a page. Sites protect such links
 * by a code, so that no other site can have them followed.
 */
export const changesByAddress = (address: string): boolean =>
  listWay(address)
    .flatMap((one) => listParameters(new URL(one).search))
    .some(isForgeryCode);

/** Proofs that a person is there are longer than any id, and renewed all the time. */
const proof = /^[\w.+/=:-]{100,}$/;

/** Lists what a press sends that nobody sees, with each part of its address. */
export const listHiddenParts = ({ hidden }: Press): FormField[] =>
  hidden
    .flatMap(([name, value]): FormField[] => {
      if (name !== '') return [[name, value]];
      const [path = '', query = ''] = value.split('?', 2);
      return [['', path], ...listParameters(query)];
    })
    .filter(([name, value]) => value !== '' && (name === '' || !proof.test(value)));

/** Whether a value says when its page was loaded, in seconds or milliseconds. */
const isLoadTime = (value: string, at: number): boolean =>
  /^\d{10}(?:\d{3})?$/.test(value) &&
  Math.abs(Number(value.padEnd(13, '0')) - at) < 24 * 60 * 60_000;

/** Whether a part of what is sent only differs because its page was loaded again. */
export const isRenewed = (part: FormField, at: number): boolean =>
  isForgeryCode(part) || isLoadTime(part[1], at);

/**
 * Returns whether a press may be an order. A button whose label does not say what it sends may order
 * too, unless it signs in.
 */
export function mayOrder({ labels, form, typedField }: Press): boolean {
  if (labels.some(isOrderLabel)) return true;
  const hasPassword =
    form?.fields.some(([, value]) => value === '••••') || typedField?.kind === 'password';
  const isUnclear = !labels.some((label) => isSensitiveLabel(label, 'button'));
  return isUnclear && !hasPassword && (typedField === null || labels.length > 0);
}

function read(
  target: Locator | ElementHandle,
  options: Parameters<PageScript['describePress']>[1],
): Promise<Press | null> {
  const describe = (element: Element, given: typeof options, page: PageScript) =>
    page.describePress(element, given);
  const press = evaluateIsolated(target, describe, options, { timeout: PAGE_TIMEOUT_MS });
  return 'ownerFrame' in target ? press : whileThere(target, press);
}

/** Adds what stands around the frames of an element. A dialog says itself what it is about. */
async function addFrames(target: Locator | ElementHandle, press: Press): Promise<Press> {
  const options = { timeout: PAGE_TIMEOUT_MS };
  const held = 'ownerFrame' in target ? target : await target.elementHandle(options);
  let { place, headings, account } = press;
  let frame = await held?.ownerFrame();
  for (; frame?.parentFrame(); frame = frame.parentFrame()) {
    const element = await frame.frameElement();
    const readPlace = (one: Element, _: null, page: PageScript) => page.readPlace(one);
    const around = await evaluateIsolated(element, readPlace, null, options);
    headings = [...around.headings, ...headings];
    account = around.account || account;
    if (place.isDialog) continue;
    const { isEntry } = place;
    const join = (name: 'text' | 'shown' | 'shownTexts' | 'summary', separator = '\n') =>
      [around[name], place[name]].filter(Boolean).join(separator);
    // An entry begins with its name, and around the frame, other texts may come.
    const shownAround = [place.shownTexts, ...around.shownTexts.split('\n'), ''].join('\n…\n');
    place = {
      ...place,
      text: isEntry ? `${place.text}\n${around.text}` : join('text'),
      shown: join('shown', ' … '),
      shownTexts: isEntry ? shownAround : join('shownTexts'),
      summary: join('summary', ' … '),
    };
  }
  return { ...press, place, headings, account };
}

export async function readPress(target: Locator | ElementHandle, isTyped = false): Promise<Press> {
  const press = await read(target, { isTyped });
  if (!press) throw new Error('This is a frame. Press something in it instead.');
  return press.isInFrame ? addFrames(target, press) : press;
}

/**
 * Reads what a field for files belongs to. Many apps never put it into their page: then it belongs to what
 * was pressed.
 */
export async function readFileField(field: ElementHandle<Element>): Promise<Press> {
  const frame = await field.ownerFrame();
  const isDrawn = await field.evaluate((one) => one.isConnected);
  const press =
    !isDrawn && frame && (await read(frame.locator(':root'), { isOpener: true, isReached: true }));
  if (!press) return readPress(field, true);
  return press.isInFrame ? addFrames(field, press) : press;
}

/** Reads what the page with an element and those around its frame say, besides links and buttons. */
export async function readProse(target: Locator | ElementHandle): Promise<string> {
  const options = { timeout: PAGE_TIMEOUT_MS };
  const read = (one: Element, _: null, page: PageScript) => page.readProse(one);
  const reading = evaluateIsolated(target, read, null, options);
  const text = await ('ownerFrame' in target ? reading : whileThere(target, reading));
  const held = 'ownerFrame' in target ? target : await target.elementHandle(options);
  const frame = await held?.ownerFrame();
  if (!frame?.parentFrame()) return text;
  return `${await readProse(await frame.frameElement())}\n${text}`;
}

/** Finds the first link of a page to an address. */
export async function findLink(page: Page, address: string): Promise<Locator | null> {
  const find = (_: Element, url: string, script: PageScript) => script.findLink(url);
  const options = { timeout: PAGE_TIMEOUT_MS };
  const selector = await evaluateIsolated(page.locator('html'), find, address, options);
  return selector === null ? null : page.locator(selector).first();
}

/** What the page has answered by then does not matter: the press has reached it. */
const PRESS_TIMEOUT_MS = scaleTimeout(500);

/** Moves the mouse to an element, or clicks it. Some never stand still, such as a button that pulses. */
export const reach = (act: (options: { force?: boolean }) => Promise<void>): Promise<void> =>
  act({}).catch((error: Error) => {
    if (!/not stable/.test(error.message) || /performing click/.test(error.message)) throw error;
    return act({ force: true });
  });

/**
 * Clicks an element that is ready for it. Throws only if the click has not reached the page, which
 * may need longer to answer.
 */
export async function clickOnce(target: ElementHandle<Element>): Promise<void> {
  const click = (options: object) => target.click({ timeout: PRESS_TIMEOUT_MS, ...options });
  await reach(click).catch((error: Error) => {
    const [start = '', ...attempts] = error.message.split('performing click action');
    const last = attempts.at(-1) ?? start;
    if (attempts.length === 0 || /intercepts pointer events/.test(last)) throw error;
  });
}

interface PressOptions {
  isTyped?: boolean;
  /** Whether what stands around the element must stay as well. */
  isStrict: boolean;
}

/**
 * Lets the page have a press only if it does what one of this element would do now. Returns a function
 * that ends this and says at which event a press was stopped, if any.
 */
export async function guardPress(
  target: ElementHandle<Element>,
  { isTyped = false, isStrict }: PressOptions,
): Promise<() => Promise<string>> {
  const options = { timeout: PAGE_TIMEOUT_MS };
  const frame = await target.ownerFrame();
  const kind = { isTyped, isStrict };
  await evaluateIsolated(target, (one, given, page) => page.beginPress(one, given), kind, options);
  return async () => {
    if (!frame) return '';
    const end = (_: Element, __: null, page: PageScript) => page.endPress();
    // A page that the press has led to has stopped nothing.
    return evaluateIsolated(frame.locator(':root'), end, null, options).catch(() => '');
  };
}

/**
 * Follows a link by its address, in the name of its page. No script of the page learns of a click
 * that it could use for something else.
 */
export async function followLink(
  link: ElementHandle<Element>,
  address: string,
  inNewTab: boolean,
): Promise<void> {
  const frames = (await link.ownerFrame())?.page().frames() ?? [];
  const places = ['_self', '_parent', '_top', ...frames.map((frame) => frame.name())];
  await evaluateIsolated(
    link,
    (element, { href, isApart, places }) => {
      const copy = document.createElement('a');
      const original = element.closest('a');
      for (const name of ['rel', 'referrerpolicy', 'download'])
        if (original?.hasAttribute(name))
          copy.setAttribute(name, original.getAttribute(name) ?? '');
      const base = document.querySelector<HTMLBaseElement>('base[target]');
      const target = (original?.hasAttribute('target') ? original : base)?.target || '_self';
      // In another window, somebody may be writing.
      copy.target = !isApart && places.includes(target) ? target : '_blank';
      copy.href = href;
      copy.click();
    },
    { href: address, isApart: inNewTab, places },
    { timeout: PAGE_TIMEOUT_MS },
  ).catch((error: Error) => {
    // Else the next page has come before the answer of this one.
    if (error.name === 'TimeoutError') throw error;
  });
}

/** Presses Enter in a field. It does not wait for the page either. */
export async function pressEnter(field: ElementHandle<Element>): Promise<void> {
  await field.focus();
  await field.press('Enter', { timeout: PRESS_TIMEOUT_MS, noWaitAfter: true }).catch(() => {});
}
