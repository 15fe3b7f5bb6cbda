import { homeZoneOf } from '../../base/words/timeZone';
import { cardWords, type Wording } from '../../base/words/wording';
import { addFile, attachmentOf } from '../../homes/files/files';
import { startOfDay } from '../../homes/routines/days';
import { readGroup } from '../../homes/settings/storedConfig';
import { readBranch } from '../../homes/threads/history';
import { findFilmModel, makeFilm } from '../../reach/models/films';
import { choosePainters, drawPicture, isPaid } from '../../reach/models/pictures';
import { noteCost, spentOn } from '../../reach/models/usage';
import type { ToolCall } from '../../wire';
import { askForCall } from '../asking/permission';
import type { Answer, Turn } from '../turn/turn';
import type { OwnTool } from './tools';

const MB = 1024 * 1024;
const FILMS = 'video';
const promptIn = (input: Record<string, unknown>): string => String(input.prompt ?? '').trim();

/** Puts what will cost money before the user; nothing when that is allowed already. */
const askToPay = (turn: Turn, question: Wording, call: ToolCall): Answer | null => {
  const words = cardWords(turn.w, question, promptIn(call.input));
  return askForCall(turn, { ...words, tool: call.name, allowKey: call.name }, call);
};

/** Keeps an answer within the number of pieces that the user has set for it. */
function needRoom({ w, threadId }: Turn, tool: string, most: number): void {
  const branch = readBranch(w, threadId);
  const sinceAsked = branch.slice(branch.findLastIndex(({ role }) => role === 'user') + 1);
  const made = sinceAsked.filter((one) => one.tool?.name === tool && one.tool.ok).length;
  if (made >= most) throw new Error(`The user allows at most ${most} of these in one reply.`);
}

const limitIn = (value: unknown, usual: number): number =>
  typeof value === 'number' ? value : usual;

async function give(turn: Turn, file: { name: string; mime: string; content: Uint8Array }) {
  const { w, botId } = turn;
  const stored = await addFile(w, { ...file, botId, maxBytes: 100 * MB });
  turn.signal.throwIfAborted();
  turn.post({ text: '', attachments: [attachmentOf(stored)] });
}

const common = {
  fields: { prompt: { type: 'string' as const } },
  needed: ['prompt'],
  detail: promptIn,
};

export const paidTools: OwnTool[] = [
  {
    ...common,
    name: 'generate_image',
    description:
      'Draws one picture from a description and shows it to the user. Describe in detail what is to be seen, and how.',
    async ask(turn, _, call) {
      // One that costs money may step in for one that does not.
      const painter = (await choosePainters(turn.w)).find(isPaid);
      if (!painter) return null;
      const values = { model: painter.model };
      return askToPay(turn, { text: 'Draw a picture with {model}?', values }, call);
    },
    async work(turn, input) {
      const { w, signal } = turn;
      needRoom(turn, 'generate_image', limitIn(readGroup(w, 'imageGen').maxPerTurn, 4));
      const { content, mime, by } = await drawPicture(w, { prompt: promptIn(input), signal });
      if (isPaid(by)) noteCost(turn, { instanceId: by.provider, model: by.model }, null);
      await give(turn, { name: `picture.${mime.slice(6)}`, mime, content });
      return 'The user sees the picture.';
    },
  },
  {
    ...common,
    name: 'generate_video',
    description:
      'Films one short clip from a description and shows it to the user. It takes some minutes and costs money: only for a user who asks for a video.',
    async ask(turn, _, call) {
      const { model, seconds, usd } = await findFilmModel(turn.w, null);
      const text = 'Film {seconds} seconds with {model} for about {price}?';
      return askToPay(turn, { text, values: { model, seconds, price: `$${usd}` } }, call);
    },
    async work(turn, input) {
      const { w, signal } = turn;
      const { maxPerTurn, dailyUsd } = readGroup(w, 'videoGen');
      needRoom(turn, 'generate_video', limitIn(maxPerTurn, 12));
      const film = await findFilmModel(w, null);
      const most = limitIn(dailyUsd, 20);
      if (spentOn(w, FILMS, startOfDay(w.clock.now(), homeZoneOf(w))) + film.usd > most) {
        throw new Error(`This would go beyond the $${most} that the user allows for videos a day.`);
      }
      const content = await makeFilm(w, film, {
        prompt: promptIn(input),
        signal,
        whenBegun: () => noteCost(turn, { instanceId: FILMS, model: film.model }, film.usd),
      });
      await give(turn, { name: 'video.mp4', mime: 'video/mp4', content });
      return 'The user has the video.';
    },
  },
];
