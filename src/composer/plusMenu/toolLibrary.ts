/** Whether the client has a library of saved tools. If not, the plus menu has no entry for it. */
export const hasToolLibrary = true as boolean;
