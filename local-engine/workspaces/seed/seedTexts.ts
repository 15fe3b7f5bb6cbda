/*
 * Holds the bots and the first messages of a new account. `seedWorkspace` creates the bots in
 * order and adds the messages to the thread of the first one. The translation code later
 * recognizes the same texts by comparing them.
 */
import { guestTour, tour } from '../../base/texts/practice/texts';
import type { BotSettings } from '../bots/bots';
import type { NewMessage } from '../threads/messages';

const modelSelection = { instanceId: 'practice', model: 'practice-1' };
const sharedSettings = { modelSelection, approvalMode: 'ask' };

/**
 * The first entry gets the welcome messages, so the order matters. `translateBot` finds an entry
 * by its name and translates a text only if it equals the one here or its Russian form.
 */
export const seedBots: BotSettings[] = [
  {
    ...sharedSettings,
    name: 'Tolva',
    title: 'Personal concierge',
    description: 'Everyday tasks and focused conversations.',
    color: 'yellow',
    defaultBot: true,
    chiefOfStaff: true,
  },
  {
    ...sharedSettings,
    name: 'Mira',
    title: 'Research',
    description: 'Looks things up, compares them and sums up what matters.',
    color: 'teal',
  },
  {
    ...sharedSettings,
    name: 'Otto',
    title: 'Writing and planning',
    description: 'Turns loose notes into plans, letters and lists.',
    color: 'purple',
  },
];

/** The first messages of the main bot. The engine translates them for each reader. */
export const createWelcomeMessages = (isGuest: boolean): NewMessage[] => [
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
