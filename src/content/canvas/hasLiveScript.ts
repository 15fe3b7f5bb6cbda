/** Whether a page does something by itself, and so runs in the sandbox. */
export const hasLiveScript = (html: string): boolean =>
  /<script[\s>]/i.test(html) || /\son[a-z]+\s*=/i.test(html);
