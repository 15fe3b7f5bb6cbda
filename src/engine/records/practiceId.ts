/** The id of the account for the built-in practice bot. */
export const PRACTICE_ID = 'practice';
