/*
 * Gives the bot two ways to sign in: typing a saved login into the open page, or asking the user
 * to do it. For `fill_login`, `readStep` first looks up the login and the form to describe the
 * step, and `perform` looks both up again, since the page may have changed in between. A login is
 * chosen by the address of the page, and only encrypted or local frames that belong to the same
 * login are searched. What is typed goes along with the origin of the frame that was found.
 */
import type { Frame, Page } from 'playwright-core';
import { isLocalHost } from '../../integrations/browser/openPage';
import { fillField, findFieldPlace, typeCode } from '../../integrations/browser/secretFields';
import { getSite } from '../../integrations/browser/site';
import type { LoginPart } from '../../integrations/browser/tab';
import { generateOneTimeCode } from '../../workspaces/vault/oneTimeCode';
import {
  changeSecret,
  decryptSecret,
  listSecrets,
  type StoredSecret,
} from '../../workspaces/vault/secrets';
import type { BuiltInTool } from '../tools/builtInTools';
import { canUseLogin } from '../tools/guestAccess';
import type { Turn } from '../turn/turn';
import { getBrowser } from './browserSteps';
import { makeBrowserTool, openPageDefaults } from './makeBrowserTool';
import { type LoginForm, noteSentCode, readLoginForm } from './signInSteps';

const getHost = (site: string): string => {
  const address = site.includes('://') ? site : `https://${site}`;
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : '';
};

/** Whether a saved login belongs to the site of an address. */
function isLoginFor({ site = '', exactHost }: StoredSecret, address: string): boolean {
  const [host, own] = [getHost(address), getHost(site)];
  // The dot before `own` matters: a login for `bank.example` fits `login.bank.example` but not
  // `mybank.example`. With `exactHost` the subdomain is refused too. The check for an empty `own`
  // keeps two unreadable addresses from counting as equal.
  return own !== '' && (host === own || (!exactHost && host.endsWith(`.${own}`)));
}

const findLogin = (turn: Turn, address: string): StoredSecret | undefined =>
  listSecrets(turn.w, 'login').find((one) => isLoginFor(one, address) && canUseLogin(turn, one));

/**
 * `new URL` throws on an address that it cannot parse, such as an empty one, so callers must have
 * matched the address with `isLoginFor` before.
 */
const isEncrypted = (address: string): boolean => {
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' || isLocalHost(hostname);
};

/** Matches the fields for one-time codes. */
const codeSelector = `:is(${[
  '[autocomplete~=one-time-code]',
  ...['otp', '2fa', 'mfa', 'twofactor', 'two-factor', 'one-time'].flatMap((word) => [
    `[name*="${word}" i]`,
    `[id*="${word}" i]`,
  ]),
  '[name*=code i]:is([maxlength="6"], [inputmode=numeric])',
].join()})`;
/**
 * `:visible` is an extension of Playwright, so these selectors work in its locators but not in
 * `querySelector`. A field with just `code` in its name needs a length of 6 or numeric input as
 * well, so a plain `promocode` field is not taken.
 */
const codeFieldSelector = `input${codeSelector}:not([type=hidden], [type=checkbox], [type=radio]):visible`;

/**
 * Some sites use a password field for the one-time code. Leaving those out here keeps the password
 * from being typed into, say, `<input type=password name=otp>`.
 */
const passwordFieldSelector = `input[type=password]:not(${codeSelector}):visible`;
const userFieldSelector = ['[autocomplete~=username]', '[type=email]', '[type=text]', '[type=tel]']
  .map((kind) => `input${kind}:not(${codeSelector}):visible`)
  .join();

const NO_CODE =
  'The site wants a one-time code, and this login has none. Ask the user with request_sign_in.';

const HAS_CHANGED = 'The page has changed, so nothing was filled in. Read the page again.';

/** In the order in which they are looked for: other forms also have text fields. */
const fieldSelectors: [LoginPart, string][] = [
  ['password', passwordFieldSelector],
  ['code', codeFieldSelector],
  ['name', userFieldSelector],
];

/** Finds the field for the name, which stands right before the one for the password or code. */
async function findNameField(frame: Frame, selector: string): Promise<string | undefined> {
  const { index, hasNeighbour } = await findFieldPlace(frame.locator(selector).first());
  if (!hasNeighbour) return undefined;
  const places = await Promise.all(
    (await frame.locator(userFieldSelector).all()).map(findFieldPlace),
  );
  // If `Plans`, `user` and the password field have the places 0, 1 and 2, the wanted index is 1.
  // That is the second of the text fields, so the result ends in `nth=1`. Without a text field
  // right before, no name is filled in.
  const number = places.findIndex((one) => one.index === index - 1);
  return number < 0 ? undefined : `${userFieldSelector} >> nth=${number}`;
}

/** Finds the sign-in form. Frames of other sites are left out, although the page shows them. */
async function findForm(
  page: Page,
  login: StoredSecret,
): Promise<Omit<LoginForm, 'id' | 'username'> | null> {
  // The address is read once per frame, so the origin that is returned belongs to the very address
  // that was checked, even if the frame moves on during the search.
  const frames = page
    .frames()
    .map((frame) => ({ frame, address: frame.url() }))
    .filter(({ address }) => isLoginFor(login, address) && isEncrypted(address));
  // The kinds of field form the outer loop, so a password field in an inner frame wins over a
  // newsletter field in the main page.
  for (const [part, selector] of fieldSelectors) {
    for (const { frame, address } of frames) {
      if ((await frame.locator(selector).count()) === 0) continue;
      const nameSelector = part === 'name' ? selector : await findNameField(frame, selector);
      return { frame, part, selector, nameSelector, origin: new URL(address).origin };
    }
  }
  return null;
}

export const signInTools: BuiltInTool[] = [
  makeBrowserTool({
    name: 'fill_login',
    description:
      'Fills the saved login of the user into the sign-in form of the page. You never see the password. Where the site asks for a one-time code afterwards, call it again. Then press the button that signs in.',
    parameters: {},
    required: [],
    describeStep: () => '',
    async readStep(turn, tab) {
      const login = findLogin(turn, tab.page.url());
      const form = login && (await findForm(tab.page, login));
      // This step has no `fields`, and `perform` refuses to fill anything in without them, even if
      // a form has turned up by then.
      if (!form) return { deed: 'login', receivers: [tab.url], text: '' };
      const { username } = JSON.parse(decryptSecret(turn.w, 'login', login.id));
      return readLoginForm(turn, tab, { ...form, id: login.id, username });
    },
    async perform({ active }, _, { turn, step }) {
      const { w } = turn;
      const { page } = active;
      const address = page.url();
      const login = findLogin(turn, address);
      if (!login) {
        throw new Error(
          'You may not use any saved login for this site. Ask the user with request_sign_in.',
        );
      }
      // Comes before the login is decrypted for filling in. It covers the page itself, while
      // `findForm` checks the address of each frame.
      if (!isEncrypted(address)) {
        throw new Error('This site is not encrypted, so no password is sent there.');
      }
      const { username, password, totp = '' } = JSON.parse(decryptSecret(w, 'login', login.id));
      const code = generateOneTimeCode(totp, w.clock.now());
      const form = await findForm(page, login);
      // One that has only come since may be for something else.
      if (!form || !step.fields) throw new Error('There is no sign-in form on this page.');
      const { frame, origin, nameSelector } = form;
      const user = { text: username, origin, isSecret: false };
      const secret = { text: password, origin, isSecret: true };
      // Many sites ask for the password on a second page and for the code on a third, so any
      // filled field counts as success.
      const hasName = nameSelector !== undefined && (await fillField(frame, nameSelector, user));
      // Password and code are tried whichever part the form was found by, so a page that shows
      // both at once gets both.
      const hasPassword = await fillField(frame, passwordFieldSelector, secret);
      const hasCode =
        code !== null && (await typeCode(frame, codeFieldSelector, { text: code, origin }));
      if (!hasName && !hasPassword && !hasCode) {
        // Tells two failures apart: a code field is there but the login yields no code, which only
        // the user can solve, or the fields have gone since the form was found.
        const wantsCode = code === null && (await frame.locator(codeFieldSelector).count()) > 0;
        throw new Error(wantsCode ? NO_CODE : HAS_CHANGED);
      }
      getBrowser(turn).knownSites.add(address, origin);
      // Reached only if at least one field was filled. The texts kept here are the name and the
      // code, not the password.
      active.filledLogin = { id: login.id, origin, texts: [username, code ?? ''] };
      if (hasCode) noteSentCode(turn, login.id);
      changeSecret(w, 'login', login.id, { facts: { lastUsedAt: w.clock.now() } });
    },
  }),
  {
    ...openPageDefaults,
    name: 'request_sign_in',
    description:
      'Asks the user to sign in to the page that is open in your browser, where they do it themselves, or to lend you a saved login. Open the page first.',
    parameters: { site: { type: 'string' }, reason: { type: 'string' } },
    required: ['site', 'reason'],
    describeStep: ({ site }) => String(site ?? ''),
    // The card names the site that gets the password, whatever a page has told the bot about it.
    askFirst: (turn, { site, reason }, call) => ({
      text: '',
      call,
      signIn: {
        site: getSite(getBrowser(turn).findTab(turn.threadId)?.url ?? '') || String(site),
        reason: String(reason),
        need: 'password',
      },
    }),
  },
];
