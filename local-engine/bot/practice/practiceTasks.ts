import { toMarkdown } from '../../../src/engine/escapeMarkdown';
import { formatTime, languageOf, translate } from '../../base/texts/language';
import { startOfDay } from '../../base/texts/startOfDay';
import { timeZoneOf } from '../../base/texts/timeZone';
import { drawLandscape } from '../../integrations/simulated/landscapeImage';
import { findBot, listBots } from '../../workspaces/bots/bots';
import { addFile, toAttachment } from '../../workspaces/files/files';
import { listMessages } from '../../workspaces/threads/messages';
import { findWaitingThreads, requireThread } from '../../workspaces/threads/threads';
import type { TurnHandler } from '../turn/turn';

const MB = 1024 * 1024;

export const sendImage: TurnHandler = async (turn) => {
  let picture: Uint8Array = new Uint8Array();
  const seed = Math.floor(turn.startedAt / 1000) % 1000;
  await turn.steps.run({
    name: 'generate_image',
    detail: 'a sunrise over hills',
    delayMs: 1500,
    work: async () => {
      picture = await drawLandscape(seed);
      return `A picture of ${Math.round(picture.length / 1024)} KB.`;
    },
  });
  const file = { name: 'sunrise.png', mime: 'image/png', content: picture, maxBytes: 10 * MB };
  const stored = await addFile(turn.w, { ...file, botId: turn.botId });
  return {
    text: 'A sunrise over hills, drawn on this computer. Every picture comes out a little different.',
    attachments: [toAttachment(stored)],
  };
};

const weekendPlan = `# A weekend in the garden

## Saturday
- [ ] Sow beans and peas
- [ ] Mend the rain barrel
- [ ] Ask the neighbours about the ladder

## Sunday
- [ ] Nothing before ten
- [ ] Cake under the apple tree
`;

export const sendFile: TurnHandler = async (turn) => {
  const content = Buffer.from(weekendPlan);
  await turn.steps.run({
    name: 'write_file',
    detail: 'garden-weekend.md',
    work: () => `Wrote ${content.length} bytes.`,
  });
  const stored = await addFile(turn.w, {
    name: 'garden-weekend.md',
    mime: 'text/markdown',
    content,
    maxBytes: MB,
    botId: turn.botId,
  });
  return {
    text: 'Here is a small plan as a file. Open it here, or save it and tick things off.',
    attachments: [toAttachment(stored)],
  };
};

const formatCount = (number: number, one: string): string =>
  `${number} ${one}${number === 1 ? '' : 's'}`;

export const runSampleSteps: TurnHandler = async (turn) => {
  const { w, threadId } = turn;
  const isRussian = languageOf(w) === 'ru';
  const { contextFrom } = requireThread(w, threadId).settings;
  const { messages: all, hasMore } = listMessages(w, threadId, 500);
  const messages = all.slice(all.findIndex(({ id }) => id === contextFrom) + 1);
  const mine = messages.filter((message) => message.role === 'user');
  const team = listBots(w).filter((bot) => !bot.settings.hidden);
  const files = messages.flatMap((message) => message.attachments ?? []);
  const facts = {
    session_search: [
      translate(w, 'this conversation'),
      hasMore ? `${messages.length}+ messages` : formatCount(messages.length, 'message'),
    ],
    grep: ['questions', `${mine.length} of them yours`],
    glob: ['files', formatCount(files.length, 'file')],
    list_bots: ['the team', team.map((bot) => bot.settings.name).join(', ')],
    app_settings: ['the clock', formatTime(w, w.clock.now())],
  };
  for (const [name, [detail = '', result = '']] of Object.entries(facts)) {
    await turn.steps.run({ name, detail, work: () => result });
  }
  return {
    text: translate(
      w,
      'I looked around in five steps. This conversation has **{messages}**, {mine}, and {files}. The team: {team}. My clock says {clock}.',
      {
        messages: isRussian ? messages.length : (facts.session_search[1] ?? ''),
        mine: isRussian ? mine.length : (facts.grep[1] ?? ''),
        files: isRussian ? files.length : (facts.glob[1] ?? ''),
        team: facts.list_bots[1] ?? '',
        clock: facts.app_settings[1] ?? '',
      },
    ),
  };
};

export const summarizeActivity: TurnHandler = async ({ w }) => {
  const isRussian = languageOf(w) === 'ru';
  const busiest = w.db.all<{ botId: string; title: string; messages: number }>(
    `SELECT IFNULL(botId, '') AS botId, MIN(title) AS title, COUNT(*) AS messages
      FROM messages JOIN threads ON threads.id = threadId
      WHERE messages.accountId = ? AND at >= ? AND threads.record ->> '$.importedFrom' IS NULL
      GROUP BY botId ORDER BY messages DESC LIMIT 5`,
    w.accountId,
    startOfDay(w.clock.now(), timeZoneOf(w), -1),
  );
  const lines = busiest.map(({ botId, title, messages }) => {
    const shown = isRussian ? messages : formatCount(messages, 'message');
    // The thread of a room belongs to no bot, so its title is shown.
    return `- **${toMarkdown(findBot(w, botId)?.settings.name ?? title)}**: ${shown}`;
  });
  const waiting = findWaitingThreads(w).size;
  const open =
    waiting > 0 ? `${formatCount(waiting, 'conversation')} waiting for you` : 'nothing waiting';
  const text = 'Since yesterday:\n\n{lines}\n\nYou have {open}.';
  return {
    text: translate(w, text, { lines: lines.join('\n'), open: isRussian ? waiting : open }),
  };
};
