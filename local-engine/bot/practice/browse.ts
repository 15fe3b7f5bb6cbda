import { Refusal } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import { withoutTags } from '../../homes/threads/attachments';
import { needBrowser } from '../../reach/browser/access';
import { readAddress } from '../../reach/browser/openPage';
import { NETWORK_IS_CLOSED } from '../../reach/browser/reach';
import { openInBrowser, showPicture } from '../tools/browserSteps';
import type { Script } from '../turn/turn';

const opens =
  /(?<!\p{L})(?:open|visit|browser?|go to|look at|откр\p{L}*|зайди|перейди|посмотри|браузер\p{L}*)(?!\p{L})/iu;
const address =
  /https?:\/\/[^\s<>"«»“”`]+|(?<![\p{L}\w@.-])(?:localhost|(?:[\p{L}\d-]+\.)+(?:\p{L}{2,}|\d+))(?::\d+)?(?:[/?#][^\s<>"«»“”`]*)?/iu;
/** A name alone, without a site before it, is a file of the conversation. */
const fileName = /^[^/:]+\.(?:csv|docx?|html?|jpe?g|json|md|pdf|png|txt|xlsx?|zip)$/i;

const LONGEST_QUOTE = 280;

/** What the page is called and how it begins, without the references to its buttons. */
function readOutput(output: string, typed: string) {
  const [, title, page = ''] = /<page title="([^"]*)"[^\n]*>\n(.*)\n<\/page>/s.exec(output) ?? [];
  const words = page
    .replace(/\[\w+ \w+ "([^"]*)"[^\]]*\]/g, '$1')
    .replace(/^(?:#+|-) /gm, '')
    .replace(/\n+/g, ' · ');
  const isLong = words.length > LONGEST_QUOTE;
  return {
    title: title || typed,
    words: isLong ? `${words.slice(0, LONGEST_QUOTE).trimEnd()} …` : words,
  };
}

/** Opens a page in the bot's browser, shows it and says what it read. */
export const browse =
  (typed: string): Script =>
  async (turn) => {
    const { w, botId, threadId } = turn;
    try {
      needBrowser(w, botId, threadId);
      const url = readAddress(typed);
      const work = () => openInBrowser(turn, url);
      const output = await turn.steps.run({ name: 'agent_browser_open', detail: typed, work });
      const name = 'agent_browser_screenshot';
      await turn.steps.run({ name, detail: typed, takes: 0, work: () => showPicture(turn) });
      const text =
        'I opened **{title}**. You can watch it under **Screen**, and take over whenever you like. It begins like this:\n\n> {words}';
      return { text: phrase(w, text, readOutput(output, typed)) };
    } catch (error) {
      turn.signal.throwIfAborted();
      if (!(error instanceof Refusal)) throw error;
      const text = phrase(w, error.message);
      if (error.message !== NETWORK_IS_CLOSED) return { text };
      return {
        text: `${text}\n\n[${phrase(w, 'Open these settings')}](tolva://settings/computers)`,
      };
    }
  };

/** What ends a sentence is no part of an address. Nor is a bracket that it has not opened. */
function withoutSentenceEnd(found: string): string {
  const typed = found.replace(/(?<![.,;:!?*'’])[.,;:!?*'’]+$/, '');
  const isClosed = /^[^(]*\)$|^[^[]*\]$/.test(typed);
  return isClosed ? withoutSentenceEnd(typed.slice(0, -1)) : typed;
}

/** The page that a message wants to be opened, exactly as it stands there. */
export function findAddress(message: string): string | null {
  const text = withoutTags(message);
  const [found] = address.exec(text) ?? [];
  const typed = found && withoutSentenceEnd(found);
  return typed && opens.test(text) && !fileName.test(typed) ? typed : null;
}

/** What to play for a message that names a page to open. */
export function browseScript(message: string): Script | null {
  const typed = findAddress(message);
  return typed === null ? null : browse(typed);
}
