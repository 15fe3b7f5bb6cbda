/*
 * Checks how cards are sorted and worded: whether a card asks for permission, how a tool name
 * reads to the user, and what a closed card says. The tables feed partial cards straight into the
 * rules and compare the translated English text.
 */
import { describe, expect, it } from 'vitest';
import type { MessageCard } from '../../engine/records/types';
import { closedCardText, isPermissionCard, proposalToolLabel } from './cardRules';

const card = (parts: Partial<MessageCard>) => ({ title: '', subtitle: '', options: [], ...parts });

it.each<[Partial<MessageCard>, boolean]>([
  [{ requestType: 'question', tool: 'shell' }, false],
  [{ requestType: 'permission' }, true],
  [{ tool: 'shell' }, true],
  [{ tool: 'shell', questionRequest: true }, false],
  [{}, false],
])('recognizes whether a card with %j asks for permission: %s', (parts, expected) => {
  expect(isPermissionCard(card(parts))).toBe(expected);
});

// The prefix pattern stops at the first double underscore after the server name, so
// 'mcp__mail__send__new-letter' leaves 'send__new-letter', and each run of underscores or hyphens
// then becomes one space.
it.each([
  ['propose_model', 'Model change'],
  ['mcp__Tolva-Core__propose_model', 'Model change'],
  ['mcp__mail__send__new-letter', 'send new letter'],
  ['open kovabot_restart', 'Tolva restart'],
  ['', ''],
])('shows the tool %j as %j', (tool, label) => {
  expect(proposalToolLabel(tool)).toBe(label);
});

describe('the text of a closed card', () => {
  // An answer outranks the closing flags, and expired outranks stopped. The first row also fixes
  // the cut: 150 characters go in and exactly 120 come out.
  it.each<[Partial<MessageCard>, string]>([
    [{ answeredText: 'x'.repeat(150), expired: true }, `Answer: ${'x'.repeat(120)}`],
    [{ answered: 'Deny', tool: 'shell' }, 'Answer: Deny'],
    [{ answered: 'Allow', answeredText: 'Allow always', tool: 'shell' }, 'Answer: Allow always'],
    [
      { answered: 'Deny', answeredText: 'The owner said no', tool: 'shell' },
      'Answer: The owner said no',
    ],
    [
      { answered: 'Allow', answeredText: 'Allow once', allowedFor: 'once', tool: 'shell' },
      'Allowed once',
    ],
    [{ expired: true, stopped: true }, 'Card expired'],
    [{ stopped: true }, 'Action stopped'],
    [{ dismissed: true }, 'Card closed'],
  ])('with %j', (parts, text) => {
    expect(closedCardText(card(parts))).toBe(text);
  });
});
