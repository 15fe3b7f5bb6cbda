import { type Fields, type Input, isRecord } from '../base/http/input';

const MOST = { folders: 10, apps: 12 };

/** What a guest's bot may do on the computer of the owner. Passwords, keys and deleting stay closed,
 * and so does a free terminal. */
export interface ComputerTerms {
  files: { mode: 'read_only' | 'read_write'; folders: string[] } | null;
  browser: 'browse' | 'act' | null;
  /** The connected services by their names. */
  apps: string[];
  hasLocalAi: boolean;
  /** Whether the owner is asked before something changes. */
  asksFirst: boolean;
}

const textsIn = (value: unknown, most: number): string[] =>
  (Array.isArray(value) ? value : [])
    .filter((one): one is string => typeof one === 'string' && one.trim() !== '')
    .map((one) => one.trim().slice(0, 200))
    .slice(0, most);

export function readComputerTerms({ fields }: Input): ComputerTerms {
  const open = (name: string): Fields | null => {
    const scope = fields[name];
    return isRecord(scope) && scope.enabled === true ? scope : null;
  };
  const [files, browser, apps] = [open('files'), open('browser'), open('apps')];
  return {
    files: files && {
      mode: files.access === 'read_write' ? 'read_write' : 'read_only',
      folders: textsIn(files.folders, MOST.folders),
    },
    browser: browser && (browser.mode === 'act' ? 'act' : 'browse'),
    apps: textsIn(apps?.allowed, MOST.apps),
    hasLocalAi: open('local_ai_subscriptions') !== null,
    asksFirst: fields.approval_mode !== 'trusted',
  };
}

/** The same as it came. */
export const describeComputerTerms = (terms: ComputerTerms) => ({
  version: 1,
  files: {
    enabled: terms.files !== null,
    access: terms.files?.mode ?? 'read_only',
    folders: terms.files?.folders ?? [],
  },
  browser: { enabled: terms.browser !== null, mode: terms.browser ?? 'browse' },
  apps: { enabled: terms.apps.length > 0, allowed: terms.apps, free_terminal: false },
  local_ai_subscriptions: { enabled: terms.hasLocalAi },
  approval_mode: terms.asksFirst ? 'ask_before_changes' : 'trusted',
  always_closed: ['passwords', 'keys', 'file_delete'],
});
