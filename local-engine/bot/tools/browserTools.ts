import { createReadStream } from 'node:fs';
import type { JSONSchema7 } from 'ai';
import { allow } from '../../homes/threads/decisions';
import { readAddress } from '../../reach/browser/openPage';
import { choosesView, readPress, sequelOf } from '../../reach/browser/sending';
import type { Tab } from '../../reach/browser/tab';
import { whoAllows } from '../asking/permission';
import { inBrowser, makeAction, mayUseBrowser, OPEN } from './browserAction';
import { tellDeed } from './browserDeeds';
import { browserOf, openInBrowser, showPicture, workInBrowser } from './browserSteps';
import { allowKeyOf, askToOpen, dialogWish, fileWish, pressWish } from './browserWishes';
import { findGivenFile } from './givenFile';
import { sendHeldTool } from './heldRequests';
import type { OwnTool } from './tools';

const text: JSONSchema7 = { type: 'string' };
const flag: JSONSchema7 = { type: 'boolean' };
const ref: JSONSchema7 = { type: 'string', description: 'From the text of the page, such as e12' };
const sends: JSONSchema7 = {
  type: 'boolean',
  description: 'Whether this sends, buys, publishes, confirms or deletes something',
};

const keys = [
  ...['PageDown', 'PageUp', 'Home', 'End', 'Escape', 'Tab'],
  ...['ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'],
];

const sequelOfPress = (isTyped: boolean) => async (tab: Tab, input: Record<string, unknown>) =>
  sequelOf(await readPress(await tab.findTarget(input.ref), isTyped));

export const browserTools: OwnTool[] = [
  {
    isReady: mayUseBrowser,
    name: OPEN,
    description:
      'Opens an address in your own browser and gives the text of the page. The user can watch and take over.',
    fields: { address: text },
    needed: ['address'],
    detail: ({ address }) => String(address ?? ''),
    ask: (turn, { address }, call) => askToOpen(turn, String(address ?? ''), call),
    work(turn, { address }, agreed) {
      const url = readAddress(String(address ?? ''));
      // That the site may learn something allows no presses and forms there.
      const opens = agreed?.opens;
      if (typeof opens === 'string') allow(turn.w, turn.botId, opens);
      const isAgreed = Boolean((!opens && agreed) || whoAllows(turn, allowKeyOf({ url })));
      return openInBrowser(turn, url, isAgreed);
    },
  },
  {
    ...inBrowser,
    name: 'agent_browser_snapshot',
    description: 'Reads the page anew, or another part of a long one.',
    fields: { part: { type: 'integer' } },
    needed: [],
    detail: ({ part }) => (part ? `${part}` : ''),
    work: (turn, { part }) =>
      workInBrowser(turn, {
        part: Number(part) || 1,
        deed: ({ url }) => tellDeed(turn, 'agent_browser_snapshot', url),
      }),
  },
  makeAction({
    name: 'agent_browser_click',
    description: 'Presses something in the page.',
    fields: { ref, what: { type: 'string', description: 'What it is, for the user' }, sends },
    needed: ['ref', 'what'],
    detail: ({ what }) => String(what ?? ''),
    wish: pressWish(false),
    sequel: sequelOfPress(false),
    act: async ({ active }, { ref }, { options }) => (await active.findTarget(ref)).click(options),
  }),
  makeAction({
    name: 'agent_browser_type',
    description:
      'Writes a text into a field in place of what stands there, then presses Enter if told to.',
    fields: { ref, text, enter: flag, sends },
    needed: ['ref', 'text'],
    detail: (input) => String(input.text ?? ''),
    wish: pressWish(true),
    sequel: sequelOfPress(true),
    async act({ active }, input, { options }) {
      const field = await active.findTarget(input.ref);
      await field.fill(String(input.text ?? ''), options);
      if (input.enter === true) await field.press('Enter', options);
    },
  }),
  makeAction({
    name: 'agent_browser_select',
    description: 'Chooses an option of a combobox by its words.',
    fields: { ref, option: text },
    needed: ['ref', 'option'],
    detail: ({ option }) => String(option ?? ''),
    sequel: async (tab, { ref }) =>
      (await choosesView(await tab.findTarget(ref))) ? 'more' : 'anything',
    async act({ active }, { ref, option }, { options }) {
      const field = await active.findTarget(ref);
      await field.selectOption({ label: String(option) }, options);
    },
  }),
  makeAction({
    name: 'agent_browser_press',
    description: 'Presses a key in the page, such as PageDown where more comes with scrolling.',
    fields: { key: { type: 'string', enum: keys } },
    needed: ['key'],
    detail: ({ key }) => String(key ?? ''),
    // These keys scroll, and pages fetch what comes next.
    sequel: async () => 'more',
    async act({ active }, { key }) {
      if (!keys.includes(String(key))) throw new Error(`Only these keys: ${keys.join(', ')}.`);
      await active.page.keyboard.press(String(key));
    },
  }),
  makeAction({
    name: 'agent_browser_navigate',
    isMoving: true,
    description: 'Goes back or forward, or loads the page anew.',
    fields: { to: { type: 'string', enum: ['back', 'forward', 'reload'] } },
    needed: ['to'],
    detail: ({ to }) => String(to ?? ''),
    act: ({ active }, { to }, { options }) => {
      if (to === 'reload') return active.reload(options);
      return to === 'forward' ? active.page.goForward(options) : active.page.goBack(options);
    },
  }),
  makeAction({
    name: 'agent_browser_tabs',
    description: 'Shows another tab, or closes one.',
    fields: { tab: { type: 'string', description: 'Such as t2' }, close: flag },
    needed: ['tab'],
    detail: ({ tab }) => String(tab ?? ''),
    sequel: async () => 'more',
    async act(browser, { tab: id, close }) {
      const tab = browser.find(String(id));
      if (!tab) throw new Error(`There is no tab ${id}.`);
      await (close === true ? browser.closePage(tab.page) : browser.show(tab));
    },
  }),
  makeAction({
    name: 'agent_browser_upload',
    description:
      'Gives the page a file of this conversation, once you have pressed the button with which it asks for one.',
    fields: { file: { type: 'string', description: 'The name of the file' } },
    needed: ['file'],
    detail: ({ file }) => String(file ?? ''),
    wish: fileWish,
    async act({ active }, input, { turn }) {
      const { id, name } = findGivenFile(turn, String(input.file ?? ''));
      const content = createReadStream(turn.w.files.pathOf(id));
      await browserOf(turn).giveFiles(active, [{ name, content }]);
    },
  }),
  makeAction({
    name: 'agent_browser_dialog',
    description: 'Answers a question that the page asks in a window of its own.',
    fields: { accept: flag, text },
    needed: ['accept'],
    detail: ({ accept, text }) => String(text ?? (accept === true ? 'OK' : 'Cancel')),
    wish: dialogWish,
    endsDialog: true,
    async act({ active: { dialog } }, input) {
      if (!dialog) throw new Error('The page asks nothing.');
      await (input.accept === true ? dialog.accept(input.text as string) : dialog.dismiss());
    },
  }),
  {
    ...inBrowser,
    name: 'agent_browser_screenshot',
    description: 'Shows the page to the user and gives you a picture of it, when its looks matter.',
    fields: {},
    needed: [],
    detail: () => '',
    work: showPicture,
  },
  sendHeldTool,
];
