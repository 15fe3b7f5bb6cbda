import { translate } from '../../base/texts/language';
import { shortenLabel } from '../../integrations/browser/press';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import type { Turn } from '../turn/turn';

/** The step text of each tool. Some have another one that names the element. */
const actionTexts: Record<string, [nameless: string, named?: string]> = {
  agent_browser_open: ['Opened {site}'],
  agent_browser_snapshot: ['Read {site}'],
  agent_browser_screenshot: ['Took a screenshot of {site}'],
  agent_browser_click: ['Pressed something on {site}', 'Pressed “{name}” on {site}'],
  agent_browser_type: ['Filled in a field on {site}', 'Filled in “{name}” on {site}'],
  agent_browser_form: ['Filled in a form on {site}', 'Pressed “{name}” on {site}'],
  agent_browser_select: ['Chose an option on {site}', 'Chose an option in “{name}” on {site}'],
  agent_browser_press: ['Pressed a key on {site}', 'Pressed the key {name} on {site}'],
  agent_browser_upload: ['Uploaded a file to {site}', 'Uploaded the file “{name}” to {site}'],
  agent_browser_dialog: ['Answered a question from {site}'],
  fill_login: ['Filled in the login on {site}'],
};

/**
 * Formats an action for the user: what was done and on which site, never the text that was typed.
 */
export function formatBrowserAction(turn: Turn, tool: string, url: string, name = ''): string {
  const site = URL.parse(url)?.host ?? url;
  const [nameless, named = nameless] = actionTexts[tool] ?? ['Moved on from {site}'];
  const shown = shortenLabel(hideVaultValues(turn.w, name));
  return translate(turn.w, shown ? named : nameless, { name: shown, site });
}
