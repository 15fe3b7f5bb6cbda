/** Whether pages can be published under links; the canvas shows its control only then. */
export const hasShareLinks: boolean = true;
/** Whether apps can be kept in a library; the same holds for its two controls. */
export const hasToolLibrary: boolean = true;
