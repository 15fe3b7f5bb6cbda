/*
 * Holds the bots and the two opening messages with which `seedWorkspace` fills a new account.
 * Reading goes back to them as well: `sayBot` and `sayMessage` compare stored words with these
 * strings to decide what may be shown in Russian.
 */
import { guestTour, tour } from '../../base/words/samples/texts';
import type { BotSettings } from '../bots/bots';
import type { NewMessage } from '../threads/messages';

const modelSelection = { instanceId: 'practice', model: 'practice-1' };
const shared = { modelSelection, approvalMode: 'ask' };

/**
 * The order counts, because `seedWorkspace` puts the conversation into the thread of the first
 * entry. `sayBot` finds an entry by its `name`.
 */
export const firstBots: BotSettings[] = [
  {
    ...shared,
    name: 'Tolva',
    title: 'Personal concierge',
    description: 'Everyday tasks and focused conversations.',
    color: 'yellow',
    defaultBot: true,
    chiefOfStaff: true,
  },
  {
    ...shared,
    name: 'Mira',
    title: 'Research',
    description: 'Looks things up, compares them and sums up what matters.',
    color: 'teal',
  },
  {
    ...shared,
    name: 'Otto',
    title: 'Writing and planning',
    description: 'Turns loose notes into plans, letters and lists.',
    color: 'purple',
  },
];

/** The client shows the greeting in the reader's language. */
export const firstConversation = (isGuest: boolean): NewMessage[] => [
  {
    role: 'bot',
    helperIntro: true,
    text: 'Hello. I am Tolva, your personal concierge. I will help with your tasks and questions.',
  },
  {
    role: 'bot',
    text: isGuest ? guestTour : tour,
  },
];
