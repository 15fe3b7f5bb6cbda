/*
 * Offers the model two tools that can cost the user money, one for pictures and one for videos.
 * For both, `askFirst` works out the model and puts up an approval card, or returns null if none
 * is needed; `run` then checks the limits, generates, records the cost and stores the file as an
 * attachment. The limits are checked in `run` and not on the card, so an approved call can still
 * be refused. The count per reply comes from the messages of the thread, the daily video budget
 * from the recorded costs.
 */
import { BadInput } from '../../base/http/apiError';
import { type Fields, getText } from '../../base/http/input';
import { startOfDay } from '../../base/texts/startOfDay';
import { workspaceTimeZoneOf } from '../../base/texts/timeZone';
import { createCardText, type TranslatableText } from '../../base/texts/translatableText';
import {
  chooseImageModels,
  generateImage,
  isPaidModel,
} from '../../integrations/models/imageGeneration';
import { readCostSince, recordCost } from '../../integrations/models/modelUsage';
import { findVideoModel, generateVideo } from '../../integrations/models/videoGeneration';
import type { AttachmentRecord, ToolCall } from '../../wire';
import { addFile, toAttachment } from '../../workspaces/files/files';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { readBranch } from '../../workspaces/threads/threadContext';
import { requestCallApproval } from '../approvals/requestApproval';
import type { Answer, Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';

const MB = 1024 * 1024;
/**
 * Video costs are recorded under this id and summed up by it again. If the two differed, the daily
 * budget would miss what was spent.
 */
const VIDEO = 'video';
const getPrompt = (input: Fields): string => getText(input, 'prompt');

function requirePrompt(input: Fields): string {
  const prompt = getPrompt(input);
  if (!prompt) throw new BadInput('prompt', 'is missing');
  return prompt;
}

/** Asks the user to approve a cost. Returns null if it is already allowed. */
const requestPayment = (turn: Turn, question: TranslatableText, call: ToolCall): Answer | null => {
  // A call without a prompt throws here, before the user is shown a card.
  const cardText = createCardText(turn.w, question, requirePrompt(call.input));
  return requestCallApproval(turn, { ...cardText, tool: call.name, allowKey: call.name }, call);
};

/** Throws if this answer already contains as many images or videos as the user allows. */
function requireWithinLimit({ w, threadId }: Turn, tool: string, limit: number): void {
  const branch = readBranch(w, threadId);
  // Without a user message findLastIndex gives -1, so the slice starts at 0 and the whole branch
  // counts.
  const sinceAsked = branch.slice(branch.findLastIndex(({ role }) => role === 'user') + 1);
  // Failed calls do not use up the limit. With a limit of 4, the fifth success is refused; a limit
  // of 0 refuses the first.
  const made = sinceAsked.filter((one) => one.tool?.name === tool && one.tool.ok).length;
  if (made >= limit) throw new Error(`The user allows at most ${limit} of these in one reply.`);
}

/**
 * Tests the type and not the truth of the value, so that a 0 set by the user stays 0 and does not
 * become the usual limit.
 */
const getLimit = (value: unknown, usual: number): number =>
  typeof value === 'number' ? value : usual;

async function storeFile(
  { w, botId }: Turn,
  file: { name: string; mime: string; content: Uint8Array },
): Promise<AttachmentRecord> {
  return toAttachment(await addFile(w, { ...file, botId, maxBytes: 100 * MB }));
}

const commonFields = {
  parameters: { prompt: { type: 'string' as const } },
  required: ['prompt'],
  describeStep: getPrompt,
};

export const paidTools: BuiltInTool[] = [
  {
    ...commonFields,
    name: 'generate_image',
    description:
      'Draws one picture from a description and shows it to the user. Describe in detail what is to be seen, and how.',
    async askFirst(turn, _, call) {
      // A paid image model may take over if a free one fails, so the user is asked if any of them
      // costs money.
      const imageModel = (await chooseImageModels(turn.w)).find(isPaidModel);
      // No paid model is among the candidates, for example with the user's own image server, so
      // the call runs without a card.
      if (!imageModel) return null;
      const values = { model: imageModel.model };
      return requestPayment(turn, { text: 'Create a picture with {model}?', values }, call);
    },
    async run(turn, input) {
      const { w, signal } = turn;
      // Comes before the generation, so that a call over the limit costs nothing.
      requireWithinLimit(
        turn,
        'generate_image',
        getLimit(readConfigGroup(w, 'imageGen').maxPerTurn, 4),
      );
      const { content, mime, model } = await generateImage(w, {
        prompt: requirePrompt(input),
        signal,
      });
      // Goes by the model that really drew the picture, since a free one may have done it although
      // a paid one was a candidate.
      if (isPaidModel(model))
        recordCost(turn, { instanceId: model.provider, model: model.model }, null);
      // Cuts off "image/", so "image/png" gives "picture.png".
      const picture = await storeFile(turn, { name: `picture.${mime.slice(6)}`, mime, content });
      return { text: 'The user can see the picture.', attachments: [picture] };
    },
  },
  {
    ...commonFields,
    name: 'generate_video',
    description:
      'Films one short clip from a description and shows it to the user. It takes some minutes and costs money: only for a user who asks for a video.',
    async askFirst(turn, _, call) {
      const { model, seconds, usd } = await findVideoModel(turn.w, null);
      const text = 'Create a {seconds}-second video with {model} for about {price}?';
      return requestPayment(turn, { text, values: { model, seconds, price: `$${usd}` } }, call);
    },
    async run(turn, input) {
      const { w, signal } = turn;
      const { maxPerTurn, dailyUsd } = readConfigGroup(w, 'videoGen');
      requireWithinLimit(turn, 'generate_video', getLimit(maxPerTurn, 12));
      // Looks the model up again, because `run` gets nothing from `askFirst`. The price found here
      // is the one that is checked and recorded.
      const video = await findVideoModel(w, null);
      const limit = getLimit(dailyUsd, 20);
      // The day begins at midnight in the time zone of the workspace. Reaching the limit exactly
      // is allowed: with $2 a day, 0.8 + 1.2 passes and 1.2 + 1.2 throws.
      if (
        readCostSince(w, VIDEO, startOfDay(w.clock.now(), workspaceTimeZoneOf(w))) + video.usd >
        limit
      ) {
        throw new Error(
          `This would go beyond the $${limit} that the user allows for videos a day.`,
        );
      }
      const content = await generateVideo(w, video, {
        prompt: getPrompt(input),
        signal,
        // Recorded from within the generation and not after it, so a video that fails later, or
        // cannot be stored, still counts towards the budget.
        whenBegun: () => recordCost(turn, { instanceId: VIDEO, model: video.model }, video.usd),
      });
      const clip = await storeFile(turn, { name: 'video.mp4', mime: 'video/mp4', content });
      return { text: 'The user has received the video.', attachments: [clip] };
    },
  },
];
