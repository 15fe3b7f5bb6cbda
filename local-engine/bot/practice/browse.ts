import { ApiError } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import { LOCAL_NETWORK_IS_BLOCKED } from '../../integrations/browser/blockedAddresses';
import { requireBrowser } from '../../integrations/browser/browserSettings';
import { parseAddress } from '../../integrations/browser/openPage';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { showScreenshot } from '../browser/browserSteps';
import { openInBrowser } from '../browser/openAddress';
import { formatAnswer } from '../turn/formatAnswer';
import type { TurnHandler } from '../turn/turn';

const openPattern =
  /(?<!\p{L})(?:open|visit|browser?|go to|look at|откр\p{L}*|зайди|перейди|посмотри|браузер\p{L}*)(?!\p{L})/iu;
const addressPattern =
  /https?:\/\/[^\s<>"«»“”`]+|(?<![\p{L}\w@.-])(?:localhost|(?:[\p{L}\d-]+\.)+(?:\p{L}{2,}|\d+))(?::\d+)?(?:[/?#][^\s<>"«»“”`]*)?/iu;
/** A single name such as "report.pdf" means a file of the conversation, not a site. */
const fileNamePattern = /^[^/:]+\.(?:csv|docx?|html?|jpe?g|json|md|pdf|png|txt|xlsx?|zip)$/i;

const MAX_QUOTE_LENGTH = 280;

/**
 * Returns the title of the page and the beginning of its text, without the references to its
 * buttons.
 */
function parsePage(output: string, typed: string) {
  const [, title, page = ''] = /<page title="([^"]*)"[^\n]*>\n(.*)\n<\/page>/s.exec(output) ?? [];
  const words = page
    .replace(/\[\w+ \w+ "([^"]*)"[^\]]*\]/g, '$1')
    .replace(/^(?:#+|-) /gm, '')
    .replace(/\n+/g, ' · ');
  const isLong = words.length > MAX_QUOTE_LENGTH;
  return {
    title: title || typed,
    words: isLong ? `${words.slice(0, MAX_QUOTE_LENGTH).trimEnd()} …` : words,
  };
}

/** Returns a handler that opens a page in the bot's browser, shows it and quotes its beginning. */
export const browse =
  (typed: string): TurnHandler =>
  async (turn) => {
    const { w, botId, threadId } = turn;
    try {
      requireBrowser(w, botId, threadId);
      const url = parseAddress(typed);
      // The user has typed the address.
      const work = () => openInBrowser(turn, url, true);
      const output = await turn.steps.run({ name: 'agent_browser_open', detail: typed, work });
      const name = 'agent_browser_screenshot';
      await turn.steps.run({ name, detail: typed, delayMs: 0, work: () => showScreenshot(turn) });
      const text =
        'I opened **{title}**. You can watch it under **Screen**, and take over whenever you like. It starts like this:\n\n> {words}';
      return { text: formatAnswer(turn, text, parsePage(output, typed)) };
    } catch (error) {
      turn.signal.throwIfAborted();
      if (!(error instanceof ApiError)) throw error;
      const text = translate(w, error.message);
      if (error.message !== LOCAL_NETWORK_IS_BLOCKED) return { text };
      return {
        text: `${text}\n\n[${translate(w, 'Open these settings')}](tolva://settings/computers)`,
      };
    }
  };

/**
 * Removes the punctuation of the sentence from an address, and a closing bracket whose opening
 * bracket is not part of the address.
 */
function trimPunctuation(found: string): string {
  const typed = found.replace(/(?<![.,;:!?*'’])[.,;:!?*'’]+$/, '');
  const isClosed = /^[^(]*\)$|^[^[]*\]$/.test(typed);
  return isClosed ? trimPunctuation(typed.slice(0, -1)) : typed;
}

/** Returns the address that a message asks to open, exactly as typed. */
export function findAddress(message: string): string | null {
  const text = withoutAttachmentTags(message);
  const [found] = addressPattern.exec(text) ?? [];
  const typed = found && trimPunctuation(found);
  return typed && openPattern.test(text) && !fileNamePattern.test(typed) ? typed : null;
}

/** Returns the handler for a message that asks to open a page, or null. */
export function findBrowseHandler(message: string): TurnHandler | null {
  const typed = findAddress(message);
  return typed === null ? null : browse(typed);
}
