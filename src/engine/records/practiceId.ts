/** The account under which the engine's built-in practice bot answers. */
export const PRACTICE_ID = 'practice';
