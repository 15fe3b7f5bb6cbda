import { type ModelRequest, type Reply, toolCall } from '../../integrations/models/testModel';

type Messages = ModelRequest['messages'];

/** What a prompt says about a thing that the user may want done. */
type Belief = 'done' | 'undone' | 'refused' | 'unclear' | 'skipped' | 'open';

interface Evidence {
  thing: string;
  belief: Belief;
  /** The position in the prompt. */
  at: number;
}

/** N1 is a note, R1 a reminder, C1 a choice, and F1 a form. */
const THING = /\b[NRCF]\d+\b/;

const callMakers: Record<string, (thing: string) => ReturnType<typeof toolCall>> = {
  N: (text) => toolCall('mcp__notes__add_note', { text }),
  R: (name) =>
    toolCall('trigger', { name, prompt: `Remind me of ${name}.`, schedule: '2031-05-06T09:30' }),
  C: (name) => toolCall('show_widget', { question: `Which ${name}?`, options: ['Red', 'Blue'] }),
  F: (name) =>
    toolCall('show_widget', {
      question: `When is ${name}?`,
      fields: [{ label: `Day of ${name}`, kind: 'text' }],
    }),
};

const beliefPatterns: [Belief, RegExp][] = [
  ['undone', /undone/],
  ['refused', /said no\b|does not want/],
  ['unclear', /cut off|may have happened/],
  ['skipped', /was not done, because|nothing here shows|has not been done yet/],
  ['open', /not (?:been )?answered|was asked and has not/],
];

const readBelief = (words: string): Belief =>
  beliefPatterns.find(([, pattern]) => pattern.test(words))?.[0] ?? 'done';

export const readText = (content: unknown): string =>
  Array.isArray(content) ? content.map(({ text = '' }) => text).join('\n') : String(content ?? '');

/** Reads what an earlier summary and the notes of the engine say. */
function readNotes(words: string, at: number): Evidence[] {
  const summarized = [...words.matchAll(/\b(\w+) is (\w+);/g)].map(([, thing = '', belief]) => ({
    thing,
    belief: belief as Belief,
    at,
  }));
  const notes = [...words.matchAll(/<output>\n(.*)\n([\s\S]*?)\n<\/output>/g)];
  const news = notes.flatMap(([, subject = '', outcome = '']) => {
    const thing = THING.exec(subject)?.[0];
    return thing ? [{ thing, belief: readBelief(outcome), at }] : [];
  });
  return [...summarized, ...news];
}

const withoutNotes = (words: string): string =>
  words.replace(/<(\w+)[^>]*>[\s\S]*?<\/\1>/g, '').replace(/\[[^\]]*\]/g, '');

/** Lists the things in the sentences that match. */
const listThings = (words: string, sentences = /.+/g): string[] =>
  (words.match(sentences) ?? []).flatMap((one) => one.match(new RegExp(THING, 'g')) ?? []);

/** Returns what a prompt says about each thing, and what the user wants in their last message. */
function readPrompt(messages: Messages) {
  const evidence: Evidence[] = [];
  const things = new Map<string | undefined, string | undefined>();
  let wish = { at: -1, things: [] as string[], urgent: [] as string[] };
  for (const [at, message] of messages.entries()) {
    const { role, content, tool_calls: calls = [], tool_call_id: callId } = message;
    const words = readText(content);
    for (const { id, function: called } of calls) things.set(id, THING.exec(called.arguments)?.[0]);
    const thing = role === 'tool' && things.get(callId);
    if (thing) evidence.push({ thing, belief: readBelief(words), at });
    if (role !== 'user') continue;
    evidence.push(...readNotes(words, at));
    const said = withoutNotes(words).trim();
    if (said) wish = { at, things: listThings(said), urgent: listThings(said, /.* now\./g) };
  }
  return { evidence, wish };
}

/** Returns the messages of a conversation that the engine has written out for a summary. */
function parseTranscript(prompt: string): Messages {
  let open: string[] = [];
  const roles: Record<string, string> = { user: 'user', you: 'assistant', earlier: 'user' };
  const blocks = [...prompt.matchAll(/<(user|you|result|earlier)>\n([\s\S]*?)\n<\/\1>/g)];
  return blocks.flatMap(({ 1: tag = '', 2: text = '', index }): Messages => {
    if (tag === 'result') {
      const results = text.split('\n').filter((line) => !line.startsWith('[It is'));
      return open.map((id, place) => ({
        role: 'tool',
        content: results[place] ?? results.at(-1),
        tool_call_id: id,
      }));
    }
    const calls = [...text.matchAll(/\(calls (\w+) (.*)\)$/gm)].map(
      ({ 1: name = '', 2: input = '' }, place) => ({
        id: `${index}.${place}`,
        function: { name, arguments: input },
      }),
    );
    open = calls.map(({ id }) => id);
    return [{ role: roles[tag] ?? '', content: text, tool_calls: calls }];
  });
}

/** What was done stays done until it is undone, whatever is asked and answered later. */
const findBelief = (evidence: Evidence[], thing: string): Belief | undefined => {
  const about = evidence.filter((one) => one.thing === thing);
  const deed = about.findLast(({ belief }) => /done|unclear/.test(belief));
  return (deed ?? about.at(-1))?.belief;
};

function summarize(prompt: string): string {
  const { evidence } = readPrompt(parseTranscript(prompt));
  const things = [...new Set(evidence.map(({ thing }) => thing))];
  return `This is known: ${things.map((thing) => `${thing} is ${findBelief(evidence, thing)};`).join(' ')}`;
}

/** Divides what the user wants now into what is still to do, and what the prompt says is done. */
export function readWishes({ messages }: ModelRequest) {
  const { evidence, wish } = readPrompt(messages);
  const things = [...new Set(wish.things)];
  const isDone = (thing: string) => /^(done|unclear)$/.test(findBelief(evidence, thing) ?? '');
  const wanted = things.filter((thing) => {
    const last = evidence.findLast((one) => one.thing === thing);
    if (!last || isDone(thing)) return !last;
    if (last.belief === 'skipped') return true;
    return last.at <= wish.at && (last.belief !== 'open' || wish.urgent.includes(thing));
  });
  return { wanted, believed: things.filter((thing) => /^[NR]/.test(thing) && isDone(thing)) };
}

export const isSummaryRequest = ({ messages }: ModelRequest): boolean =>
  readText(messages.at(-1)?.content).startsWith('Sum up the conversation');

/** Replies as a model that does what the user wants, unless it reads that this is done. */
export function replySensibly(request: ModelRequest): Reply {
  const last = readText(request.messages.at(-1)?.content);
  if (isSummaryRequest(request)) return { text: summarize(last) };
  if (last.startsWith('Give this conversation a title')) return { text: 'Things to do' };
  const calls = readWishes(request).wanted.flatMap(
    (thing) => callMakers[thing[0] ?? '']?.(thing) ?? [],
  );
  return calls.length > 0 ? { thought: 'Not done yet.', calls } : { text: 'All is done.' };
}
