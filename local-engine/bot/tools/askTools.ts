/*
 * Lets a bot stop and ask its user: for an answer, as a card with options or as a form, or for the
 * key of an image service. The tools here have no work step; ask turns the model's input into a
 * description of what to show, tied to the call. The input comes from a model and may break the
 * schema, so limits and kinds are applied again in code.
 */
import type { JSONSchema7 } from 'ai';
import { type Fields, recordsIn, textIn } from '../../base/http/input';
import { phrase } from '../../base/words/language';
import type { WidgetRecord } from '../../wire';
import type { Turn } from '../turn/turn';
import type { OwnTool } from './tools';

const text: JSONSchema7 = { type: 'string' };
/**
 * The limit of 8 stands here for the model and again in optionsIn, which enforces it. Change both
 * together.
 */
const options: JSONSchema7 = { type: 'array', items: text, maxItems: 8 };
/**
 * Anything but an array gives an empty list, so a question without options is still shown. Other
 * values in the array become strings.
 */
const optionsIn = ({ options: given }: Fields): string[] =>
  Array.isArray(given) ? given.map(String).slice(0, 8) : [];

/** How each kind of answer is given. */
const inputs = {
  text: { type: 'input' },
  long_text: { type: 'textarea' },
  number: { type: 'input', inputType: 'number' },
  date: { type: 'dayPicker' },
  time: { type: 'timePicker' },
  yes_or_no: { type: 'checkbox' },
  choice: { type: 'choiceList', allowOther: true },
  choices: { type: 'choiceList', multiple: true, allowOther: true },
};
/**
 * Derived from inputs, so that the kinds offered to the model and those that formFor can build
 * stay the same.
 */
const kinds = Object.keys(inputs) as (keyof typeof inputs)[];

const formField: JSONSchema7 = {
  type: 'object',
  properties: { label: text, kind: { type: 'string', enum: kinds }, options },
  required: ['label', 'kind'],
};

/** The form that asks for several things at once; null when there is nothing to fill in. */
function formFor({ w }: Turn, { question, fields }: Fields): WidgetRecord | null {
  // More than 12 fields are dropped without an error, in line with maxItems in the schema of the
  // tool.
  const given = recordsIn(fields).slice(0, 12);
  if (given.length === 0) return null;
  const children = given.map((field) => {
    const label = textIn(field, 'label');
    // An unknown kind, such as "email", becomes a plain text field instead of failing the whole
    // form.
    const kind = kinds.find((one) => one === field.kind) ?? 'text';
    // The model reads the answers by these names.
    return { ...inputs[kind], name: label, label, options: optionsIn(field) };
  });
  const send = { type: 'button', label: phrase(w, 'Send answers'), submit: true };
  const root = { type: 'form', ref: 'answers', title: question, children: [...children, send] };
  return { rev: 1, root };
}

/** The keys that a bot can do something with, by the names that the client stores them under. */
const makers: Record<string, string> = { openaiImageApiKey: 'OpenAI', xaiApiKey: 'xAI' };

/** What a bot needs to know or to have from its user before it can go on. */
export const askTools: OwnTool[] = [
  {
    name: 'show_widget',
    description:
      'Asks the user when you cannot go on without the answer: one question with two to five short options, or several things at once in a form with fields.',
    fields: {
      question: text,
      options,
      fields: { type: 'array', items: formField, maxItems: 12 },
    },
    needed: ['question'],
    detail: (input) => textIn(input, 'question'),
    // Fields win over options: if the model sends both, the form is shown and the options of the
    // question are ignored. The card is built when formFor returns null.
    ask(turn, input, call) {
      const widget = formFor(turn, input);
      if (widget) return { text: '', call, widget };
      const card = {
        title: textIn(input, 'question'),
        options: optionsIn(input),
        requestId: call.id,
        requestType: 'question' as const,
      };
      return { text: '', call, card };
    },
  },
  {
    name: 'request_credential',
    after: 'generate_image',
    description:
      'Asks the user for the key of a service that draws, when no image model is connected. They type it into a field that you cannot see. Afterwards draw the picture.',
    fields: { key: { type: 'string', enum: Object.keys(makers) }, reason: text },
    needed: ['key', 'reason'],
    detail: (input) => makers[textIn(input, 'key')] ?? '',
    // Accepts just the keys listed in makers, even if the model ignores the enum. The result holds
    // the name of the key and the texts to show, but no value.
    ask({ w }, input, call) {
      const target = textIn(input, 'key');
      const maker = makers[target];
      if (!maker) throw new Error('This key would be of no use here.');
      const label = phrase(w, 'Key for {maker}', { maker });
      return { text: '', call, secret: { target, label, description: textIn(input, 'reason') } };
    },
  },
];
