/** Whether a page contains scripts or event handlers and therefore has to run in the sandbox. */
export const hasLiveScript = (html: string): boolean =>
  /<script[\s>]/i.test(html) || /\son[a-z]+\s*=/i.test(html);
