import type { ModelMessage, UserContent } from 'ai';
import { languageOf } from '../../base/words/language';
import { timeZoneOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import { sayMessage } from '../../homes/seed/sayFirst';
import { attachmentsIn, withoutTags } from '../../homes/threads/attachments';
import { findAllowed, inOrderOfTalk } from '../../homes/threads/history';
import { authorOf, isByOther, lookUpMessage } from '../../homes/threads/messages';
import { isNotice, isOfModel } from '../../homes/threads/modelWords';
import { listStopped } from '../../homes/threads/stoppedAnswers';
import { findThread } from '../../homes/threads/threads';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { tellCalledSkill } from '../tools/skills';
import { findLeft, notRun } from './callsBehind';
import { note } from './joinTurns';
import { findLeftOut, picturesOf } from './leftOut';
import type { TakesThoughts } from './measured';
import { outcomeOf } from './outcome';
import { shorten } from './shorten';
import { type Eyes, type Part, showFile } from './showFile';
import { resultOf, type Step, showSteps } from './showSteps';
import { cutToTokens } from './tokens';

/** Who reads the conversation. */
export interface Reader {
  eyes: Eyes;
  /** How many tokens it reads at once. */
  window: number;
  /** The bot that reads, where it is not alone in the thread. */
  botId?: string;
  /** Under which name its own thoughts are kept. */
  model: string;
  thoughts: TakesThoughts;
}

/** A message as its reader is shown it. */
export interface Shown {
  message: MessageRecord;
  said: ModelMessage[];
}

const MAX_QUOTE = 500;
const MAX_PRACTICE = 300;
const MINUTE = 60_000;
/** What "Continue" below a stopped answer sends, in either language. */
const wantsStopped = /continue from where you stopped|с того места, где остановил/i;
/** How much of the window one thing may take. */
const SHARE = { message: 1 / 2, files: 1 / 3, result: 1 / 8 };

/** Tells a branch to one reader, message by message. What was told once stays as it was, so that the
 * maker of the model knows it again. */
class Teller {
  private readonly done: Set<MessageRecord>;
  private readonly stopped: Map<string, string>;
  private readonly leftOut: Set<AttachmentRecord>;
  /** What was left when the user was asked, by the question. */
  private readonly notRun = new Map<MessageRecord, MessageRecord[]>();
  /** The steps that a model took in one answer. */
  private readonly answers = new Map<string, MessageRecord[]>();
  private readonly botId: string;
  private readonly day: Intl.DateTimeFormat;
  private readonly time: Intl.DateTimeFormat;
  private told = { at: 0, day: '' };
  private lastStopped: { text: string; afterId: string } | null = null;

  constructor(
    private readonly w: Workspace,
    private readonly threadId: string,
    private readonly branch: MessageRecord[],
    private readonly reader: Reader,
  ) {
    this.botId = reader.botId ?? findThread(w, threadId).botId;
    const timeZone = timeZoneOf(w);
    this.day = new Intl.DateTimeFormat('en-GB', { timeZone, dateStyle: 'full' });
    this.time = new Intl.DateTimeFormat('en-GB', { timeZone, timeStyle: 'short' });
    this.done = findAllowed(branch).done;
    this.stopped = new Map(
      listStopped(w, threadId, branch)
        .filter(({ botId }) => botId === this.botId)
        .map(({ afterId, text }) => [afterId, text]),
    );
    this.leftOut = findLeftOut(w, branch, reader.window);
    for (const [question, calls] of findLeft(branch)) {
      this.notRun.set(
        question,
        calls.map((call) => notRun(question, call)),
      );
    }
    for (const message of branch.flatMap((one) => [one, ...this.notRunBehind(one)])) {
      const { call } = message;
      if (!call || this.done.has(message)) continue;
      const answer = call.thought?.answer ?? message.id;
      this.answers.set(answer, [...(this.answers.get(answer) ?? []), message]);
    }
  }

  async tell(): Promise<Shown[]> {
    const shown: Shown[] = [];
    for (const message of this.branch) {
      const said =
        message.role === 'user' ? await this.question(message) : await this.reply(message);
      for (const one of this.notRunBehind(message)) said.push(...(await this.reply(one)));
      const unfinished = this.stopped.get(message.id);
      if (unfinished) {
        this.lastStopped = { text: unfinished, afterId: message.id };
        said.push({ role: 'assistant', content: unfinished });
        said.push(note('The user stopped this answer here'));
      }
      shown.push({ message, said });
    }
    return shown;
  }

  private notRunBehind = (question: MessageRecord) => this.notRun.get(question) ?? [];

  /** The time, unless it was told just before. It belongs to its message: what was sent once may not
   * change any more. */
  private timeOf({ at }: MessageRecord, pause: number): string {
    if (at - this.told.at < pause) return '';
    const day = this.day.format(at);
    const isNew = day !== this.told.day;
    this.told = { at, day };
    return `[It is ${isNew ? `${day}, ` : ''}${this.time.format(at)}]\n`;
  }

  private async question(message: MessageRecord): Promise<ModelMessage[]> {
    const { w, reader } = this;
    const words = withoutTags(message.text);
    const shown = cutToTokens(words, reader.window * SHARE.message);
    const left = words.length - shown.length;
    const cut = left > 0 ? `\n[… ${left} more characters do not fit: tell the user]` : '';
    const skill = tellCalledSkill({ w, botId: this.botId, threadId: this.threadId }, words);
    const text = `${this.timeOf(message, MINUTE)}${shown}${cut}${skill && `\n\n[${skill}]`}`.trim();
    // It names also those that are gone; in a room only the text does.
    const files = await this.files(message.attachments ?? attachmentsIn(w, message.text));
    const content: UserContent =
      files.length === 0 ? text : [...(text ? [{ type: 'text' as const, text }] : []), ...files];
    const others = isByOther(w, message)
      ? [note(`${authorOf(w, message)}, who lends you, said this before you came to the user`)]
      : [];
    const meant = [...this.answered(message), ...this.continued(message)];
    return [...meant, ...others, { role: 'user', content }];
  }

  /** The stopped answer that shall go on, where something was said since. */
  private continued({ text, parentId }: MessageRecord): ModelMessage[] {
    const { lastStopped } = this;
    if (!lastStopped || lastStopped.afterId === parentId || !wantsStopped.test(text)) return [];
    const end = lastStopped.text.slice(-MAX_QUOTE).trim();
    return [note(`The user means your answer that was stopped and that ended with: ${end}`)];
  }

  private async files(attachments: AttachmentRecord[]): Promise<Part[]> {
    const { w, reader } = this;
    const room = (reader.window * SHARE.files) / Math.max(1, attachments.length);
    const show = async (one: AttachmentRecord): Promise<Part> =>
      this.leftOut.has(one)
        ? { type: 'text', text: `[The picture ${one.name}: read_file shows it again]` }
        : showFile(w, one, { eyes: reader.eyes, room });
    return Promise.all(attachments.map(show));
  }

  /** What the user answers, where that is not the message right above. */
  private answered({ replyToId, parentId }: MessageRecord): ModelMessage[] {
    if (!replyToId || replyToId === parentId) return [];
    const answered = lookUpMessage(this.w, this.threadId, replyToId);
    const words = withoutTags(answered?.text ?? '').trim();
    if (!answered || !words) return [];
    const whose = answered.role === 'user' ? 'their own earlier message' : 'this message of yours';
    return [note(`The user refers to ${whose}: ${shorten(words, MAX_QUOTE)}`)];
  }

  private async reply(message: MessageRecord): Promise<ModelMessage[]> {
    const { kind, call, from, text } = message;
    if (from && text) {
      return [{ role: 'user', content: `[The bot ${from.name} asks you:]\n${text}` }];
    }
    const said = kind === 'activity' ? [] : this.words(message);
    const steps = call && this.answers.get(call.thought?.answer ?? message.id);
    if (steps?.[0] === message) {
      said.push(
        ...showSteps(
          steps.map((step) => this.step(step)),
          this.reader,
        ),
      );
    }
    const outcome = call ? null : outcomeOf(message);
    if (outcome) said.push(note(outcome));
    return [...said, ...(await this.pictures(message))];
  }

  /** What the bot said, if a model has said it: it would go on in the voice of any other. */
  private words(stored: MessageRecord): ModelMessage[] {
    // The first conversation speaks of practising only where no model reads it.
    const message = sayMessage(languageOf(this.w), stored, () => false);
    const { text, notice = '', isPractice } = message;
    const words = text.slice(notice.length).trim();
    // A model that reads the link to a decision makes up others like it.
    if (!words || isNotice(message)) return [];
    if (isOfModel(message)) return [{ role: 'assistant', content: words }];
    const who = isPractice ? 'A practice bot without a model answered' : 'The user was shown';
    return [note(`${who}: ${shorten(words, MAX_PRACTICE)}`)];
  }

  private step(message: MessageRecord): Step {
    const call = message.call as NonNullable<MessageRecord['call']>;
    const { id } = message;
    if (message.kind !== 'activity') return { id, call, result: outcomeOf(message) ?? 'Done.' };
    const result = resultOf(message, this.reader.window * SHARE.result);
    const part = message.tool?.part;
    return { id, call, part, result: this.timeOf(message, 10 * MINUTE) + result };
  }

  /** No result can hold a picture, so those that a tool has brought follow it. */
  private async pictures(message: MessageRecord): Promise<ModelMessage[]> {
    const pictures = picturesOf(message);
    const parts = pictures.map(async (picture): Promise<Part[]> => {
      const text = `[The picture ${picture.name} that came from the tool]`;
      const shown = await this.files([picture]);
      return this.leftOut.has(picture) ? shown : [{ type: 'text', text }, ...shown];
    });
    const content = (await Promise.all(parts)).flat();
    return content.length > 0 ? [{ role: 'user', content }] : [];
  }
}

/** A branch as a model reads it. */
export const showBranch = (
  w: Workspace,
  threadId: string,
  branch: MessageRecord[],
  reader: Reader,
): Promise<Shown[]> => new Teller(w, threadId, inOrderOfTalk(branch), reader).tell();
