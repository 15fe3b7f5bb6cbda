import { translate } from '../../base/texts/language';
import { shortenLabel } from '../../integrations/browser/press';
import type { Tab } from '../../integrations/browser/tab';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import type { Turn } from '../turn/turn';

/** The step text of each tool, with and without the name of the element that it uses. */
const actionTexts: Record<string, [named: string, nameless: string]> = {
  agent_browser_open: ['Opened {site}', 'Opened {site}'],
  agent_browser_snapshot: ['Read {site}', 'Read {site}'],
  agent_browser_screenshot: ['Took a screenshot of {site}', 'Took a screenshot of {site}'],
  agent_browser_click: ['Pressed “{name}” on {site}', 'Pressed something on {site}'],
  agent_browser_type: ['Filled in “{name}” on {site}', 'Filled in a field on {site}'],
  agent_browser_form: ['Pressed “{name}” on {site}', 'Filled in a form on {site}'],
  agent_browser_select: ['Chose an option in “{name}” on {site}', 'Chose an option on {site}'],
  agent_browser_press: ['Pressed the key {name} on {site}', 'Pressed a key on {site}'],
  agent_browser_upload: ['Uploaded the file “{name}” to {site}', 'Uploaded a file to {site}'],
  agent_browser_dialog: ['Answered a question from {site}', 'Answered a question from {site}'],
  fill_login: ['Filled in the login on {site}', 'Filled in the login on {site}'],
};
const navigationTexts: [string, string] = ['Moved on from {site}', 'Moved on from {site}'];

const getHost = ({ url }: Pick<Tab, 'url'>): string =>
  URL.canParse(url) ? new URL(url).host : url;

/**
 * Formats an action for the user: what was done and on which site, never the text that was typed.
 */
export function formatBrowserAction(turn: Turn, tool: string, url: string, name = ''): string {
  const site = getHost({ url });
  const [named, nameless] = actionTexts[tool] ?? navigationTexts;
  const shown = shortenLabel(hideVaultValues(turn.w, name));
  return translate(turn.w, shown ? named : nameless, { name: shown, site });
}
