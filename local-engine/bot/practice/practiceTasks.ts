/*
 * Carries out small sample tasks and reports them as steps, files or figures. sendImage and
 * sendFile prepare bytes, run a visible step, store the bytes with addFile and attach the stored
 * file to the answer. runSampleSteps and summarizeActivity only read the workspace: the first
 * gathers its figures before showing them step by step, the second counts recent messages in the
 * database.
 */
import { toMarkdown } from '../../../src/engine/toMarkdown';
import { formatTime, translate } from '../../base/texts/language';
import { weekendPlan } from '../../base/texts/practice/texts';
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
  const { w } = turn;
  // Filled by `work` below, because the step itself returns only a line of text. The step must be
  // awaited before this is read, or an empty file would be stored.
  let picture: Uint8Array = new Uint8Array();
  // Whole seconds, reduced to 0 to 999: a start at 1700000123456 ms gives 123. Turns within the
  // same second share a seed, and the values come round again after 1000 seconds.
  const seed = Math.floor(turn.startedAt / 1000) % 1000;
  await turn.steps.run({
    name: 'generate_image',
    detail: translate(w, 'a sunrise over hills'),
    delayMs: 1500,
    work: async () => {
      picture = await drawLandscape(seed);
      const size = Math.round(picture.length / 1024);
      return translate(w, 'A picture of {size} KB.', { size });
    },
  });
  const file = { name: 'sunrise.png', mime: 'image/png', content: picture, maxBytes: 10 * MB };
  const stored = await addFile(w, { ...file, botId: turn.botId });
  return {
    text: 'A sunrise over hills, drawn on this computer. Every picture comes out a little different.',
    attachments: [toAttachment(stored)],
  };
};

export const sendFile: TurnHandler = async (turn) => {
  const { w } = turn;
  // Encoded before the step so that `length` counts bytes, not characters: a Cyrillic letter takes
  // two in UTF-8. The step only reports this number; addFile below stores the content.
  const content = Buffer.from(translate(w, weekendPlan));
  await turn.steps.run({
    name: 'write_file',
    detail: 'garden-weekend.md',
    work: () => translate(w, 'Wrote {count} bytes.', { count: content.length }),
  });
  const stored = await addFile(w, {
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

export const runSampleSteps: TurnHandler = async (turn) => {
  const { w, threadId } = turn;
  const { contextFrom } = requireThread(w, threadId).settings;
  const { messages: all, hasMore } = listMessages(w, threadId, 500);
  // Counting starts after the message `contextFrom` points to: found at index 4, the slice begins
  // at 5. If it is unset or not among the loaded messages, findIndex gives -1 and the slice begins
  // at 0, which keeps them all.
  const messages = all.slice(all.findIndex(({ id }) => id === contextFrom) + 1);
  const mine = messages.filter((message) => message.role === 'user');
  const team = listBots(w).filter((bot) => !bot.settings.hidden);
  const files = messages.flatMap((message) => message.attachments ?? []);
  // The steps and the closing text share these values, so their figures agree.
  const values = {
    messages: hasMore ? `${messages.length}+` : messages.length,
    mine: mine.length,
    files: files.length,
    team: team.map((bot) => bot.settings.name).join(', '),
    clock: formatTime(w, w.clock.now()),
  };
  const facts = {
    session_search: [
      translate(w, 'this conversation'),
      translate(w, '{messages} messages', values),
    ],
    grep: [translate(w, 'questions'), translate(w, '{mine} of them yours', values)],
    glob: [translate(w, 'files'), translate(w, '{files} files', values)],
    list_bots: [translate(w, 'the team'), values.team],
    app_settings: [translate(w, 'the clock'), values.clock],
  };
  // The keys become step names, and awaiting each step keeps them in the order written above. The
  // results are ready beforehand; no such tool runs. The closing text speaks of five steps, so it
  // must change along with the entries.
  for (const [name, [detail = '', result = '']] of Object.entries(facts)) {
    await turn.steps.run({ name, detail, work: () => result });
  }
  return {
    text: translate(
      w,
      'I looked around in five steps. This conversation has **{messages} messages**, {mine} of them yours, and {files} files. The team: {team}. My clock says {clock}.',
      values,
    ),
  };
};

export const summarizeActivity: TurnHandler = async ({ w }) => {
  // Counts from the start of yesterday in the user's time zone: on Wednesday at 15:00, from
  // Tuesday 00:00. Imported threads are left out, and the five groups with the most messages
  // remain. MIN(title) gives each group a single title to fall back on.
  const busiest = w.db.all<{ botId: string; title: string; messages: number }>(
    `SELECT IFNULL(botId, '') AS botId, MIN(title) AS title, COUNT(*) AS messages
      FROM messages JOIN threads ON threads.id = threadId
      WHERE messages.accountId = ? AND at >= ? AND threads.record ->> '$.importedFrom' IS NULL
      GROUP BY botId ORDER BY messages DESC LIMIT 5`,
    w.accountId,
    startOfDay(w.clock.now(), timeZoneOf(w), -1),
  );
  const lines = busiest.map(({ botId, title, messages }) => {
    // The thread of a room belongs to no bot, so its title is shown.
    return `- **${toMarkdown(findBot(w, botId)?.settings.name ?? title)}**: ${translate(w, '{messages} messages', { messages })}`;
  });
  const waiting = findWaitingThreads(w).size;
  const open =
    waiting > 0 ? 'Conversations waiting for you: {waiting}.' : 'Nothing is waiting for you.';
  return {
    text: [
      translate(w, 'Since yesterday:'),
      lines.join('\n'),
      translate(w, open, { waiting }),
    ].join('\n\n'),
  };
};
