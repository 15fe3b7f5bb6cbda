const directionMarks = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/**
 * Replaces the invisible characters that reverse the direction of writing with visible marks.
 * Otherwise a text could read differently from what is sent.
 */
export const showDirectionMarks = (text: string): string =>
  text.replace(
    directionMarks,
    (mark) => `[U+${mark.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}]`,
  );
