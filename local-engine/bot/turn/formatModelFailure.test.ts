/*
 * Checks which of a provider's own words reach the user: first the sentence filter alone, then a
 * whole turn in which a test model answers with an error.
 */
import { expect, test } from 'vitest';
import { TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import { dropOtherTopics } from './formatModelFailure';

const refused = 'The provider refused the request (400).';
const busy = 'Too many requests.';

// The topic is judged on our message plus the sentences kept so far. A quota sentence is therefore
// dropped after the refusal, which has no topic, but kept after “Too many requests.”, which
// already has that one.
test.each([
  [refused, 'The schema is wrong. Fix it.', 'The schema is wrong. Fix it.'],
  [refused, 'The schema is wrong. Your quota is used up.', 'The schema is wrong.'],
  [refused, 'Your request failed. Or did you sign in?', 'Your request failed.'],
  [busy, 'Your quota is used up.', 'Your quota is used up.'],
  [busy, 'Error: you are signed out.', ''],
])('after the message “%s” keeps only the relevant sentences of “%s”', (ours, theirs, expected) => {
  expect(dropOtherTopics(ours, theirs)).toBe(expected);
});

test('shows the error of a provider without keys, account ids and Markdown', async () => {
  const [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  // No prefix in `privatePattern` fits this key, so only the mask made from the configured key can
  // cover it, and that needs more than five characters.
  model.key = 'sesame-1234';
  await tolva.connectModel(model);
  const error =
    'No *luck* with sesame-1234 (sk-ab***yz) of org-Ab12Cd34, [see](http://here.example).';
  model.replies = [{ status: 400, error }];
  // Asterisks become spaces that are then collapsed, and the space between “]” and “(” keeps
  // Markdown from forming a link.
  expect((await tolva.ask('Hi')).text).toMatch(
    /refused the request \(400\)\. It says: “No luck with \S+ \(…\) of …, \[see\] \(http:\/\/here\.example\)\.”/,
  );
  await Promise.all([tolva.remove(), model.stop()]);
});
