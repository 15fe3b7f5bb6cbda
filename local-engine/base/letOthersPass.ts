import { setTimeout as wait } from 'node:timers/promises';

/**
 * A pause between two steps that each block the engine for long. A single turn of the event loop
 * would be too short, because an answer takes several.
 */
export const letOthersPass = (): Promise<void> => wait(50);
