import type { Page } from 'playwright-core';
import { isLocalHost } from '../../integrations/browser/openPage';
import { generateOneTimeCode } from '../../workspaces/vault/oneTimeCode';
import { changeSecret, decryptSecret, listSecrets } from '../../workspaces/vault/secrets';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';
import { canUseLogin } from './guestAccess';
import { makeBrowserTool, openPageDefaults } from './makeBrowserTool';

const getHost = (site: string): string => {
  const address = site.includes('://') ? site : `https://${site}`;
  return URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : '';
};

/** Returns the saved login for a site, if the bot may use it. */
function findLogin(turn: Turn, url: URL) {
  const host = getHost(url.href);
  return listSecrets(turn.w, 'login').find((login) => {
    const { site = '', exactHost } = login;
    const own = getHost(site);
    const isSite = host === own || (!exactHost && own !== '' && host.endsWith(`.${own}`));
    return isSite && canUseLogin(turn, login);
  });
}

/** Matches the fields for one-time codes. */
const codeSelector = `:is(${[
  '[autocomplete~=one-time-code]',
  ...['otp', '2fa', 'mfa', 'twofactor', 'two-factor', 'one-time'].flatMap((word) => [
    `[name*="${word}" i]`,
    `[id*="${word}" i]`,
  ]),
  '[name*=code i]:is([maxlength="6"], [inputmode=numeric])',
].join()})`;
const codeFieldSelector = `input${codeSelector}:not([type=hidden], [type=checkbox], [type=radio]):visible`;

const passwordFieldSelector = `input[type=password]:not(${codeSelector}):visible`;
const userFieldSelector = ['[autocomplete~=username]', '[type=email]', '[type=text]', '[type=tel]']
  .map((kind) => `input${kind}:not(${codeSelector}):visible`)
  .join();

async function fill(page: Page, selector: string, value: string): Promise<boolean> {
  const field = page.locator(selector).first();
  if ((await field.count()) === 0) return false;
  await field.fill(value, { timeout: 5000 });
  return true;
}

const NO_CODE =
  'The site wants a one-time code, and this login has none. Ask the user with request_sign_in.';

/** Types the code with the keyboard, because some sites have a separate field for each digit. */
async function fillCode(page: Page, code: string | null): Promise<boolean> {
  const field = page.locator(codeFieldSelector).first();
  if (!code || (await field.count()) === 0) return false;
  await field.fill('', { timeout: 5000 });
  await field.focus();
  await page.keyboard.type(code);
  return true;
}

export const signInTools: BuiltInTool[] = [
  makeBrowserTool({
    name: 'fill_login',
    description:
      'Fills the saved login of the user into the sign-in form of the page. You never see the password. Where the site asks for a one-time code afterwards, call it again. Then press the button that signs in.',
    parameters: {},
    required: [],
    describeStep: () => '',
    async perform({ active: { page } }, _, { turn }) {
      const { w } = turn;
      const url = new URL(page.url());
      const login = findLogin(turn, url);
      if (!login) {
        throw new Error(
          'You may not use any saved login for this site. Ask the user with request_sign_in.',
        );
      }
      if (url.protocol !== 'https:' && !isLocalHost(url.hostname)) {
        throw new Error('This site is not encrypted, so no password is sent there.');
      }
      const { username, password, totp = '' } = JSON.parse(decryptSecret(w, 'login', login.id));
      // Many sites ask for the password on a second page and for the code on a third, so any
      // filled field counts as success.
      const isFilled = [
        await fill(page, userFieldSelector, username),
        await fill(page, passwordFieldSelector, password),
        await fillCode(page, generateOneTimeCode(totp, w.clock.now())),
      ];
      if (!isFilled.includes(true)) {
        const wantsCode = (await page.locator(codeFieldSelector).count()) > 0;
        throw new Error(wantsCode ? NO_CODE : 'There is no sign-in form on this page.');
      }
      changeSecret(w, 'login', login.id, { facts: { lastUsedAt: w.clock.now() } });
    },
  }),
  {
    ...openPageDefaults,
    name: 'request_sign_in',
    description:
      'Asks the user to sign in to a site in your browser, where they do it themselves, or to lend you a saved login.',
    parameters: { site: { type: 'string' }, reason: { type: 'string' } },
    required: ['site', 'reason'],
    describeStep: ({ site }) => String(site ?? ''),
    requestApproval: (_, { site, reason }, call) => ({
      text: '',
      call,
      signIn: { site: String(site), reason: String(reason), need: 'password' },
    }),
  },
];
