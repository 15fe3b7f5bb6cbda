import { setTimeout as wait } from 'node:timers/promises';
import type { Request } from 'playwright-core';
import { evaluateIsolated, type PageScript } from '../../integrations/browser/evaluateIsolated';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { amount, has } from '../../integrations/browser/page/amounts';
import type { Press } from '../../integrations/browser/page/describePress';
import { guardPress, pressEnter, readPress } from '../../integrations/browser/press';
import { holdsTexts, type Reading } from '../../integrations/browser/sameWords';
import { fillElement } from '../../integrations/browser/secretFields';
import type { FoundElement, Tab } from '../../integrations/browser/tab';
import type { PageStep } from './browserApprovals';
import {
  type FormInput,
  type FormTargets,
  findForm,
  findOption,
  isOn,
  readForm,
} from './formSteps';
import { holdsText } from './holdsText';
import type { StepContext } from './makeBrowserTool';
import { withoutSums } from './pressDetails';
import { needsYesNow, pressOrFollow, pressUnchanged } from './pressElement';
import { readFacts, type StepFacts } from './samePlace';

const HAS_MORE =
  'The fields are filled in, but the page then showed or changed something else, so nothing was pressed. Look at it, and press the button if it is right.';

const NOT_TAKEN =
  'The field does not take this text. Dates are like 2027-01-31, and times like 09:05.';

const IS_KNOWN_NOW =
  'This stopped, because the site may know the user by now. Read the page again, and go on there.';

const IS_LOCKED =
  'This field was not filled in: the page does not offer it now. It may first need something else.';

/** How long a page has to react to what was filled in. */
const REACTION_MS = 300;
/** How long its server may need to say what that costs, for example. */
const ANSWER_MS = 5000;

/** Does something in a page, and waits until the page has shown what follows from it. */
async function letReact(page: Tab['page'], work: () => Promise<void>): Promise<void> {
  const open = new Set<Request>();
  const add = (request: Request) => {
    if (/^(?:fetch|xhr)$/.test(request.resourceType())) open.add(request);
  };
  const remove = (request: Request) => open.delete(request);
  page.on('request', add).on('requestfinished', remove).on('requestfailed', remove);
  try {
    await work();
    await wait(REACTION_MS);
    const deadline = performance.now() + ANSWER_MS;
    const isAsking = open.size > 0;
    while (open.size > 0 && performance.now() < deadline) await wait(50);
    if (isAsking) await wait(REACTION_MS);
  } finally {
    page.off('request', add).off('requestfinished', remove).off('requestfailed', remove);
  }
}

/**
 * Waits until a page lets a field be used. Some only do so once they know the user, in whose name nothing
 * may be filled in without a yes.
 */
async function waitUntilUsable(
  target: FoundElement['target'],
  context: StepContext,
  isReady = async () => true,
): Promise<void> {
  const { options } = context;
  const deadline = performance.now() + options.timeout;
  // What is no field, such as a label, is never locked.
  const isLocked = async () =>
    !(await target.isEditable(options).catch(({ name }: Error) => name !== 'TimeoutError'));
  while ((await isLocked()) || !(await isReady())) {
    if (performance.now() > deadline) throw new Error(IS_LOCKED);
    await wait(100);
  }
  if (await needsYesNow(context)) throw new Error(IS_KNOWN_NOW);
}

/** Chooses an option by its words or its whole name. */
export async function chooseOption(
  tab: Tab,
  target: FormTargets['fields'][number]['target'],
  value: string,
  context: StepContext,
): Promise<void> {
  const list = await tab.holdElement(target, context);
  let index: number | undefined;
  await waitUntilUsable(target, context, async () => {
    const press = await readPress(target, true);
    index = findOption(press, value)?.index;
    return index !== undefined || press.typedField?.kind !== 'list';
  });
  const options = { ...context.options, force: true };
  await list.selectOption(index === undefined ? { label: value } : { index }, options);
}

/** Writes a text, chooses an option, or sets a tick. */
async function fillField(
  tab: Tab,
  { target, value, kind }: FormTargets['fields'][number] & { kind: string | undefined },
  context: StepContext,
): Promise<void> {
  if (kind === 'list') return chooseOption(tab, target, value, context);
  const { options } = context;
  const field = await tab.holdElement(target, context);
  // Some sites make a field editable only when it is focused.
  if (kind !== 'tick') await field.focus();
  await waitUntilUsable(target, context);
  if (kind === 'tick') {
    // Another tick may have changed it.
    const { typedField } = await readPress(target, true);
    if (isOn(value) === (typedField?.value !== '')) return;
    // The box itself is often invisible, and the page draws another one.
    const press = (tick: Element) => (tick as HTMLElement).click();
    await evaluateIsolated(field, press, null, options);
  } else {
    // From a keyboard, the text would go to whatever has the focus, such as an advertisement.
    const readLoadTime = () => performance.timeOrigin;
    const loadedAt = await evaluateIsolated(field, readLoadTime, null, options);
    const entry = { text: value, loadedAt, isSecret: false };
    if (await fillElement(target, entry, options)) return;
    await field.fill(value, { ...options, force: true });
    if (value && (await evaluateIsolated(field, isEmpty, null, options)))
      throw new Error(NOT_TAKEN);
  }
}

const isEmpty = (field: Element): boolean => (field as HTMLInputElement).value === '';

/** Returns the prices that a tick names. */
const readPrice = (press: Press | undefined): string =>
  `${press?.typedField?.name} ${press?.typedField?.option}`.match(amount)?.join() ?? '';

/** Whether a page has left what was filled in as it was, or put it beside the field as a receiver. */
async function holdsValue(
  { target, value }: FormTargets['fields'][number],
  [before, press]: (Press | undefined)[],
  { options }: StepContext,
): Promise<boolean> {
  const { kind, value: held = '' } = press?.typedField ?? {};
  if (kind === 'tick')
    return isOn(value) === (held !== '') && readPrice(before) === readPrice(press);
  if (held !== '' || !value)
    return held === '••••' || holdsText(held, (press && findOption(press, value)?.name) ?? value);
  const showsBeside = (one: Element, text: string, page: PageScript) => page.showsBeside(one, text);
  return evaluateIsolated(target, showsBeside, value, options);
}

/**
 * Returns what stands above a form, such as the name of the chat, without clocks, which go on while it
 * is filled in. Hints stand beside the fields.
 */
const getAbove = ({ presses }: PageStep, { place }: StepFacts): Reading => ({
  text: (presses?.[0]?.above ?? '').replace(/\d?\d(?::\d\d){1,2}/g, ''),
  at: place.at,
});

/** The numbers of a page can count what is written. */
const counting = { isCounter: () => true };

/** Removes what was filled in. What stood there before has not come from that: "100 €" can also hold a "1". */
function withoutWritten({ text, at }: Reading, before: Reading, { fields }: FormTargets): Reading {
  const earlier = new Set(before.text.split('\n'));
  const lines = text
    .split('\n')
    .map((line) =>
      earlier.has(line)
        ? line
        : fields.reduce((words, { value }) => words.replace(value, ''), line),
    );
  return { text: lines.join('\n'), at };
}

/** Whether a form is still about the same. A letter can take its title from what is written in it. */
const isSameTopic = (before: Reading, now: Reading, form: FormTargets): boolean =>
  holdsTexts(now, before, counting) ||
  holdsTexts(before, withoutWritten(now, before, form), counting);

/**
 * Whether a page says something about what was filled in that no card has shown, such as a fee or whose
 * account it is. Else only sums matter, because it also says that a draft was saved.
 */
function saysMore(before: StepFacts, now: StepFacts, form: FormTargets): boolean {
  const { text, at } = withoutWritten(now.place, before.place, form);
  const lines = text.split('\n').filter((line) => now.isSerious || has(line, amount));
  return !holdsTexts(before.place, { text: lines.join('\n'), at }, counting);
}

/** Fills in fields and then presses something, unless the page has made something else of it. */
export async function submitForm(
  { active }: OpenBrowser,
  input: FormInput,
  context: StepContext,
): Promise<void> {
  const { step, facts, options, progress } = context;
  if (input.fields.length === 0 && input.press) return pressOrFollow(active, input.press, context);
  const form = await findForm(active, input);
  // Whatever a page suggests for a search changes all the time.
  const isStrict = facts.needsYes && step.deed !== 'search';
  const fillIn = async () => {
    for (const [index, field] of form.fields.entries()) {
      const { kind } = step.presses?.[index]?.typedField ?? {};
      await fillField(active, { ...field, kind }, context);
    }
  };
  const leave = async () => {
    await fillIn();
    // Many pages only react once a field is left, for example with another total.
    if (!form.isEnter) await form.fields.at(-1)?.target.blur(options);
  };
  if (!form.pressed) {
    // Some pages save a text while it is written.
    progress.isDone = true;
    return fillIn();
  }
  await (step.deed === 'search' ? fillIn() : letReact(active.page, leave));
  const filled = await readForm(context.turn, active, form);
  const now = await readFacts(filled, facts.needsYes);
  const [label, labelNow] = [step, filled].map(({ values }) =>
    withoutSums(String(values?.label ?? ''), step.fields ?? []),
  );
  const isSame = labelNow === label && now.exact === facts.exact;
  const isAbout = !isStrict || isSameTopic(getAbove(step, facts), getAbove(filled, now), form);
  const hasMore = isStrict && saysMore(facts, now, form);
  const areHeld = await Promise.all(
    form.fields.map((field, index) =>
      holdsValue(field, [step.presses?.[index], filled.presses?.[index]], context),
    ),
  );
  if (!isSame || !isAbout || hasMore || areHeld.includes(false)) throw new Error(HAS_MORE);
  if (!form.isEnter) {
    const read = (pressed: FoundElement) => readForm(context.turn, active, { ...form, pressed });
    const target = { found: form.pressed, ref: String(input.press), read };
    // What has only come meanwhile may go again, such as "Saving…".
    const earlier = new Set(facts.place.text.split('\n'));
    const texts = now.place.text.split('\n').filter((text) => earlier.has(text));
    const place = { ...now.place, text: texts.join('\n') };
    return pressUnchanged(active, target, { ...context, facts: { ...now, place } });
  }
  const field = await active.holdElement(form.pressed.target, context);
  const offersChoices = (one: Element, isSearch: boolean, page: PageScript) =>
    page.offersChoices(one, isSearch);
  const isOpenList =
    facts.needsYes && (await evaluateIsolated(field, offersChoices, !isStrict, options));
  if (isOpenList || (await needsYesNow(context))) throw new Error(HAS_MORE);
  const endGuard = await guardPress(field, { isTyped: true, isStrict });
  progress.isDone = true;
  await pressEnter(field);
  progress.isDone = (await endGuard()) === '';
  if (!progress.isDone) throw new Error(HAS_MORE);
}
