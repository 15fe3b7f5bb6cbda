/** The short code by which a user recognises the computer that asks to be linked. */
export const USER_CODE = /^[A-Z0-9]{4}-?[A-Z0-9]{4}$/i;
