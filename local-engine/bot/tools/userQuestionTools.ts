/*
 * Lets a model put something to its user in the middle of a turn: a short question, a form or a
 * request for a key. Neither tool has a `run` method; each does its work in `askFirst`, which
 * checks the input and returns an answer that carries the call together with a widget, a card or a
 * secret field. The constants at the top serve both as the schema that the model sees and as the
 * limits applied to what it sends.
 */
import type { JSONSchema7 } from 'ai';
import { BadInput } from '../../base/http/apiError';
import { asRecords, type Fields, getText } from '../../base/http/input';
import { translate } from '../../base/texts/language';
import type { WidgetRecord } from '../../wire';
import type { Turn } from '../turn/turn';
import type { BuiltInTool } from './builtInTools';

const text: JSONSchema7 = { type: 'string' };
const options: JSONSchema7 = { type: 'array', items: text, maxItems: 8 };
/**
 * Applies the limit of `options` again in code, so the result doesn't depend on the model keeping
 * to the schema: of nine options the first eight remain, and numbers become strings. Anything but
 * an array gives an empty list.
 */
const getOptions = ({ options: given }: Fields): string[] =>
  Array.isArray(given) ? given.map(String).slice(0, 8) : [];

/** The form control for each kind of answer. */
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
 * Derived from `inputs`, so a new kind of answer added there is offered in the schema and accepted
 * by `buildForm` without a second list.
 */
const kinds = Object.keys(inputs) as (keyof typeof inputs)[];

const formField: JSONSchema7 = {
  type: 'object',
  properties: { label: text, kind: { type: 'string', enum: kinds }, options },
  required: ['label', 'kind'],
};

/** Builds a form with several fields. Returns null if there are no fields. */
function buildForm({ w }: Turn, { question, fields }: Fields): WidgetRecord | null {
  // The same limit as `maxItems` of the `fields` parameter; further fields are dropped without an
  // error.
  const given = asRecords(fields).slice(0, 12);
  if (given.length === 0) return null;
  const children = given.map((field) => {
    const label = getText(field, 'label');
    // An unknown or missing kind becomes a plain text field, so one wrong word doesn't cost the
    // user the whole form.
    const kind = kinds.find((one) => one === field.kind) ?? 'text';
    // The model reads the answers under these names.
    return { ...inputs[kind], name: label, label, options: getOptions(field) };
  });
  const send = { type: 'button', label: translate(w, 'Send answers'), submit: true };
  // The button comes after the slice, so a full form has 13 children: 12 fields and the button.
  const root = { type: 'form', ref: 'answers', title: question, children: [...children, send] };
  return { rev: 1, root };
}

/** The keys that a bot can ask for, by the names under which the client stores them. */
const keyProviders: Record<string, string> = { openaiImageApiKey: 'OpenAI', xaiApiKey: 'xAI' };

/** Tools with which a bot asks its user for information or for a key. */
export const askTools: BuiltInTool[] = [
  {
    name: 'show_widget',
    description:
      'Asks the user when you cannot go on without the answer: one question with two to five short options, or several things at once in a form with fields.',
    parameters: {
      question: text,
      options,
      fields: { type: 'array', items: formField, maxItems: 12 },
    },
    required: ['question'],
    describeStep: (input) => getText(input, 'question'),
    askFirst(turn, input, call) {
      // Fields take precedence: if the model sends both `fields` and `options`, the user gets the
      // form and the top-level options are not used.
      const widget = buildForm(turn, input);
      if (widget) return { text: '', call, widget };
      const title = getText(input, 'question');
      if (!title) throw new BadInput('question', 'is missing');
      const card = {
        title,
        options: getOptions(input),
        requestId: call.id,
        requestType: 'question' as const,
      };
      return { text: '', call, card };
    },
  },
  {
    name: 'request_credential',
    offeredAfter: 'generate_image',
    description:
      'Asks the user for the key of an image service, when no image model is connected. They type it into a field that you cannot see. Afterwards draw the picture.',
    parameters: { key: { type: 'string', enum: Object.keys(keyProviders) }, reason: text },
    required: ['key', 'reason'],
    describeStep: (input) => keyProviders[getText(input, 'key')] ?? '',
    askFirst({ w }, input, call) {
      const target = getText(input, 'key');
      // The schema's `enum` lists the same keys, but the lookup decides: a name without a provider
      // throws before the user is asked for anything.
      const provider = keyProviders[target];
      if (!provider) throw new Error('This key would be of no use here.');
      const label = translate(w, 'Key for {maker}', { maker: provider });
      // Only the name of the key, its label and the reason go into the answer, not a key itself.
      return { text: '', call, secret: { target, label, description: getText(input, 'reason') } };
    },
  },
];
