import { expect, it } from 'vitest';
import { findAddressees } from './roomAddressees';

const ada = { id: 'ada', name: 'Ada Lovelace' };
const ben = { id: 'ben', name: 'Ben' };
const bots = [
  { id: 'owl', name: 'Night Owl' },
  { id: 'fox', name: 'Fox' },
];
const asked = [
  { authorKind: 'person', authorId: 'ada', text: '@fox plan the trip' },
  { authorKind: 'bot', authorId: 'fox', text: 'Gladly.\n\nFor how many days?', turnState: 'done' },
];
const told = [asked[0], { ...asked[1], text: 'Why not?\n\nHere is the plan.' }] as typeof asked;
const between = [...asked, { authorKind: 'person', authorId: 'ben', text: 'Nice' }];

it.each([
  ['Shall we meet at nine?', [], []],
  ['night owl, when do we meet?', [], ['owl']],
  ['Fox hunting is banned', [], []],
  ['Three', asked, ['fox']],
  ['Ben, how many days have you got?', asked, []],
  ['Great', told, []],
  ['Three', between, []],
])('in company “%s” is for the bots that it is said to', (text, messages, hearers) => {
  expect(findAddressees(text, { people: [ada, ben], bots, messages }, 'ada')).toEqual(hearers);
});

it('leaves open which bot is meant where nobody else is there', () => {
  expect(findAddressees('Hello', { people: [ada], bots, messages: asked }, 'ada')).toBeNull();
  expect(findAddressees('Fox, hello', { people: [ada], bots, messages: [] }, 'ada')).toEqual([
    'fox',
  ]);
  expect(findAddressees('Three', { people: [ada, ben], bots, messages: asked }, 'ben')).toEqual([]);
});
