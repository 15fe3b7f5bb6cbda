/*
 * Defines the tools with which a bot drives its browser, from opening an address to answering a
 * dialog. Opening, reading and taking a screenshot go straight to the step functions, while the
 * tools that act in a page give makeBrowserTool a `readDeed`, which classifies the action, and a
 * `perform`, which carries it out. Click, type and select share the typed texts of the browser:
 * they record what they enter before they touch the page, and then mark it as approved if the user
 * agreed.
 */
import { createReadStream } from 'node:fs';
import type { JSONSchema7 } from 'ai';
import { requireText } from '../../base/http/input';
import { parseAddress } from '../../integrations/browser/openPage';
import {
  getDeedKind,
  isChoiceFocused,
  nameControl,
  readOptionValue,
  readPress,
} from '../../integrations/browser/press';
import type { Tab } from '../../integrations/browser/tab';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { allowAction } from '../../workspaces/threads/allowedActions';
import { findApprovalSource } from '../approvals/requestApproval';
import { formatBrowserAction } from './browserActionTexts';
import {
  getSiteAllowKey,
  readDialogApproval,
  readPressApproval,
  readUploadApproval,
  requestOpenApproval,
} from './browserApprovals';
import { getBrowser, openInBrowser, runBrowserStep, showScreenshot } from './browserSteps';
import type { BuiltInTool } from './builtInTools';
import { sendHeldTool } from './heldRequests';
import { makeBrowserTool, OPEN_TOOL, openPageDefaults } from './makeBrowserTool';
import { requireNamedFile } from './namedFile';

const text: JSONSchema7 = { type: 'string' };
const flag: JSONSchema7 = { type: 'boolean' };
const ref: JSONSchema7 = { type: 'string', description: 'From the text of the page, such as e12' };
const sends: JSONSchema7 = {
  type: 'boolean',
  description: 'Whether this sends, buys, publishes, confirms or deletes something',
};

/**
 * Used twice: as the enum that the model sees and as the check in `perform`. Enter is not among
 * them; agent_browser_type presses it, where the deed is read from the field.
 */
const keys = [
  ...['PageDown', 'PageUp', 'Home', 'End', 'Escape', 'Tab'],
  ...['ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'],
];

/** What a bot does that only shows something. */
const look = { kind: 'look', control: '' } as const;

/**
 * The `false` says that nothing is typed, in contrast to the tool that types. The control is named
 * with the address of the page at this moment.
 */
const readPressDeed = async (tab: Tab, { ref }: Record<string, unknown>) => {
  const press = await readPress(await tab.findElement(ref), false);
  return { kind: getDeedKind(press), control: nameControl(press, tab.page.url()) };
};

export const browserTools: BuiltInTool[] = [
  {
    isReady: openPageDefaults.isReady,
    name: OPEN_TOOL,
    description:
      'Opens an address in your own browser and gives the text of the page. The user can watch and take over.',
    parameters: { address: text },
    required: ['address'],
    describeStep: ({ address }) => String(address ?? ''),
    // If this returns null, the tool runs at once and `run` gets no card.
    askFirst: (turn, { address }, call) => requestOpenApproval(turn, String(address ?? ''), call),
    run(turn, { address }, agreed) {
      const url = parseAddress(String(address ?? ''));
      // This approval covers the address only, not clicks and forms on the site.
      const opens = agreed?.opens;
      // A card with `opens` carries a key instead of a plain yes. It is allowed for every bot that
      // listResponsibleBots gives for this turn, not just for the one that runs.
      if (typeof opens === 'string') {
        for (const { botId } of listResponsibleBots(turn.w, turn))
          allowAction(turn.w, botId, opens);
      }
      // A card without `opens` counts as agreement. A card with `opens` does not by itself: then,
      // as without a card, it depends on whether an approval is found for the site of this
      // address.
      const isAgreed = Boolean(
        (!opens && agreed) || findApprovalSource(turn, getSiteAllowKey({ url })),
      );
      // The flag reaches `gate.onDeed` before the page starts to load, so the gate knows of it
      // when the first requests go out.
      return openInBrowser(turn, url, isAgreed);
    },
  },
  {
    ...openPageDefaults,
    name: 'agent_browser_snapshot',
    description: 'Reads the page again, or another part of a long one.',
    parameters: { part: { type: 'integer' } },
    required: [],
    describeStep: ({ part }) => (part ? `${part}` : ''),
    // Without `work` the step acts on nothing and goes straight to reading. It does not need the
    // page that was last seen, so it also helps after the user has used the browser. A missing,
    // zero or non-numeric part gives part 1.
    run: (turn, { part }) =>
      runBrowserStep(turn, {
        part: Number(part) || 1,
        describe: ({ url }) => formatBrowserAction(turn, 'agent_browser_snapshot', url),
      }),
  },
  makeBrowserTool({
    name: 'agent_browser_click',
    description: 'Presses something in the page.',
    parameters: { ref, what: { type: 'string', description: 'What it is, for the user' }, sends },
    required: ['ref', 'what'],
    describeStep: ({ what }) => String(what ?? ''),
    readApproval: readPressApproval(false),
    // With `trial`, Playwright waits until the element can be clicked but does not click it.
    waitUntilReady: async (tab, { ref }, options) =>
      (await tab.findElement(ref)).click({ ...options, trial: true }),
    readDeed: readPressDeed,
    // The element is looked up again here, apart from the lookups for readiness and for the deed.
    // The order matters: the choice is recorded and approved before the click, because the click
    // can make the page send it at once.
    async perform({ active }, { ref }, { turn, options, isAgreed }) {
      const { typedTexts } = getBrowser(turn);
      const target = await active.findElement(ref);
      const { choice, isViewOption } = await readPress(target, false);
      // Null means that the press chooses nothing. Options that only change the view are not
      // recorded either, as in agent_browser_select.
      if (choice !== null && !isViewOption)
        await typedTexts.add(turn.threadId, active, ref, choice);
      if (isAgreed) typedTexts.approve(active);
      await target.click(options);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_type',
    description:
      'Writes a text into a field in place of what is there, then presses Enter if told to.',
    parameters: { ref, text, enter: flag, sends },
    required: ['ref', 'text'],
    // The text may be a password.
    describeStep: () => '',
    readApproval: readPressApproval(true),
    // With Enter, the deed is whatever the press does. Without it, typing is an entry, except in a
    // search field, where it is a look. Only a real `true` counts as Enter here and in `perform`.
    async readDeed(tab, { ref, enter }) {
      const press = await readPress(await tab.findElement(ref), true);
      const kind = press.typedField?.isSearch ? 'look' : 'entry';
      return {
        kind: enter === true ? getDeedKind(press) : kind,
        control: nameControl(press, tab.page.url()),
      };
    },
    async perform({ active }, input, { turn, options, isAgreed }) {
      const { typedTexts } = getBrowser(turn);
      const field = await active.findElement(input.ref);
      const text = requireText(input, 'text');
      // Recorded before the field is filled, because a page can react to the input and send the
      // text without waiting for Enter.
      await typedTexts.add(turn.threadId, active, input.ref, text);
      if (isAgreed) typedTexts.approve(active);
      await field.fill(text, options);
      if (input.enter === true) await field.press('Enter', options);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_select',
    description: 'Chooses an option of a combobox by its words.',
    parameters: { ref, option: text },
    required: ['ref', 'option'],
    describeStep: ({ option }) => String(option ?? ''),
    // Choosing an option that only changes the view is a look; any other choice is an entry.
    async readDeed(tab, { ref }) {
      const press = await readPress(await tab.findElement(ref), false);
      const kind = press.isViewOption ? 'look' : 'entry';
      return { kind, control: nameControl(press, tab.page.url()) };
    },
    async perform({ active }, { ref, option }, { turn, options, isAgreed }) {
      const { typedTexts } = getBrowser(turn);
      const field = await active.findElement(ref);
      const label = String(option);
      if (!(await readPress(field, false)).isViewOption) {
        // Both are recorded because a form sends the value of an option, not its words: an option
        // shown as “Germany” may be sent as “DE”.
        for (const text of [label, await readOptionValue(field, label)])
          await typedTexts.add(turn.threadId, active, ref, text);
      }
      if (isAgreed) typedTexts.approve(active);
      await field.selectOption({ label }, options);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_press',
    description: 'Presses a key in the page, such as PageDown where scrolling loads more.',
    parameters: { key: { type: 'string', enum: keys } },
    required: ['key'],
    describeStep: ({ key }) => String(key ?? ''),
    // Tab and Escape are looks without checking the focus. Other keys can change a focused choice:
    // ArrowDown there is an entry, while PageDown with no choice focused is a look.
    readDeed: async ({ page }, { key }) =>
      !/^(?:Tab|Escape)$/.test(String(key)) && (await isChoiceFocused(page))
        ? { kind: 'entry', control: '' }
        : look,
    async perform({ active }, { key }) {
      // The enum in the schema only informs the model, so the key is checked again. “Enter”, for
      // example, throws here and nothing is pressed.
      if (!keys.includes(String(key))) throw new Error(`Only these keys: ${keys.join(', ')}.`);
      await active.page.keyboard.press(String(key));
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_navigate',
    readDeed: async () => look,
    description: 'Goes back or forward, or reloads the page.',
    parameters: { to: { type: 'string', enum: ['back', 'forward', 'reload'] } },
    required: ['to'],
    describeStep: ({ to }) => String(to ?? ''),
    // Reloading goes through the tab's own method, the other two through the Playwright page. Any
    // value besides “reload” and “forward” goes back.
    perform: ({ active }, { to }, { options }) => {
      if (to === 'reload') return active.reload(options);
      return to === 'forward' ? active.page.goForward(options) : active.page.goBack(options);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_tabs',
    description: 'Shows another tab, or closes one.',
    parameters: { tab: { type: 'string', description: 'Such as t2' }, close: flag },
    required: ['tab'],
    describeStep: ({ tab }) => String(tab ?? ''),
    readDeed: async () => look,
    // Takes the whole browser instead of its active tab, because the id may name a tab in the
    // background. An unknown id throws before anything is shown or closed.
    async perform(browser, { tab: id, close }) {
      const tab = browser.find(String(id));
      if (!tab) throw new Error(`There is no tab ${id}.`);
      await (close === true ? browser.closePage(tab.page) : browser.show(tab));
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_upload',
    description:
      'Gives the page a file of this conversation, once you have pressed the button that asks for one.',
    parameters: { file: { type: 'string', description: 'The name of the file' } },
    required: ['file'],
    describeStep: ({ file }) => String(file ?? ''),
    readApproval: readUploadApproval,
    // Giving a file is an entry whatever the page does with it, so the input is not looked at.
    readDeed: async () => ({ kind: 'entry', control: '' }),
    async perform({ active }, input, { turn }) {
      const { id, name } = requireNamedFile(turn, String(input.file ?? ''));
      // The file is found by its id, while the page gets the name. The content is a stream, so it
      // is not loaded into memory here.
      const content = createReadStream(turn.w.files.pathOf(id));
      await getBrowser(turn).uploadFiles(active, [{ name, content }]);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_dialog',
    description: 'Answers a question that the page asks in a dialog window.',
    parameters: { accept: flag, text },
    required: ['accept'],
    // A given text is shown even if the dialog is cancelled; without one the step reads “OK” or
    // “Cancel”.
    describeStep: ({ accept, text }) => String(text ?? (accept === true ? 'OK' : 'Cancel')),
    readApproval: readDialogApproval,
    // Accepting counts as a press because it can set off what the page asked about. Dismissing is
    // a look.
    readDeed: async (_, { accept }) => ({ kind: accept === true ? 'press' : 'look', control: '' }),
    handlesDialog: true,
    // An open dialog makes `act` skip the work of a step without `handlesDialog`, so this tool
    // needs the flag above. The dialog may be gone by now, hence the check.
    async perform({ active: { dialog } }, input) {
      if (!dialog) throw new Error('The page is not asking anything.');
      // The text may be undefined. Playwright takes it as optional and uses it only for a prompt.
      await (input.accept === true ? dialog.accept(input.text as string) : dialog.dismiss());
    },
  }),
  {
    ...openPageDefaults,
    name: 'agent_browser_screenshot',
    description:
      'Shows the page to the user and gives you a picture of it, when it matters how it looks.',
    parameters: {},
    required: [],
    describeStep: () => '',
    run: showScreenshot,
  },
  sendHeldTool,
];
