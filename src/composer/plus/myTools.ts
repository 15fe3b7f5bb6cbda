/** Whether the client has a library of saved tools to open: without one its entry is left out. */
export const hasToolLibrary = true as boolean;
