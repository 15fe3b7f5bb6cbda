/** The short code by which a user tells which computer asks to be linked. */
export const USER_CODE = /^[A-Z0-9]{4}-?[A-Z0-9]{4}$/i;
