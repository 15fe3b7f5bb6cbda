/*
 * Runs tables of example paths through two checks: `isProtected` for what guests cannot open, and
 * `isStartupFile` for what they cannot write. Tables of refused paths are followed by near misses
 * that must stay allowed, so a pattern made too wide fails here as well as one made too narrow.
 * Both checks only compare text, so the paths need not exist and the tests can run in any order.
 */
import { expect, test } from 'vitest';
import { isProtected, isStartupFile } from './protectedFiles';

// Case and backup endings must not matter: `.SSH/config` is compared in lower case, and
// `id_rsa.bak` and `.netrc~` lose their endings before they are matched.
test.each([
  ...['.config/gh/hosts.yml', '.config/gcloud/credentials.db', '.config/gcloud/access_tokens.db'],
  ...['.aws/credentials', '.aws/cli/cache/a1.json', '.vault-token', '.cargo/credentials.toml'],
  ...['.cargo/credentials', '.pypirc', '.my.cnf', 'work/credentials.json', 'passwords.txt'],
  ...[
    '.bash_history',
    '.zsh_history',
    '.local/share/fish/fish_history',
    '.ssh/config',
    '.SSH/config',
  ],
  ...[
    '.env',
    'app/.env.production',
    'app/prod.env',
    'id_ed25519',
    'id_rsa.bak',
    '.netrc~',
    'a.pem',
  ],
  ...['.docker/config.json', '.kube/config', 'app/.git/config', 'app/secrets.yml', 'Пароли.xlsx'],
  ...['My Passwords 2024.csv', 'client_secret_12.json', 'token.json', 'github-token.txt'],
  ...['Library/Application Support/Google/Chrome/Default/History', 'app/terraform.tfstate'],
])('protects %s from guests', (path) => {
  expect(isProtected(`/home/ann/${path}`)).toBe(true);
});

// `src/password.ts` contains a credential word but passes as source code, while `tokenizer.py`
// passes because letters follow `token`.
test.each([
  ...['plan.txt', 'env/notes.txt', 'src/ResetPassword.tsx', 'src/password.ts', 'history.md'],
  ...[
    'keys of the piano.txt',
    'tokenizer.py',
    'design-tokens.css',
    'secretary.txt',
    '.config/fish/a',
  ],
  ...[
    'Cookies/ginger.md',
    'Secret Santa.txt',
    '.cargo/config.toml',
    'environment.yml',
    '.gitignore',
  ],
])('does not protect %s', (path) => {
  expect(isProtected(`/home/ann/${path}`)).toBe(false);
});

// After a drive or `\\`, a later colon or a name ending in a dot is enough, so even `a.txt:more`
// is refused.
test.each([
  ...['C:\\Users\\Ann\\.ssh\\config', 'C:\\Users\\Ann\\shop\\.env', 'D:\\keys\\a.PEM'],
  ...[
    'AppData\\Local\\Google\\Chrome\\User Data\\Default\\History',
    'AppData\\Roaming\\gcloud\\a',
  ].map((path) => `C:\\Users\\Ann\\${path}`),
  ...[
    'C:\\plans\\x.pem::$DATA',
    'C:\\plans\\a.txt:more',
    'C:\\plans\\.npmrc.',
    '/C:/plans/x.pem::$DATA',
  ],
  '\\\\nas\\ann\\.aws\\credentials',
])('protects %s on Windows', (path) => {
  expect(isProtected(path)).toBe(true);
});

// The colon in `C:` is cut off with the root before the search for colons, and `12:30.txt` has no
// root, so that rule skips it.
test.each([
  ...['C:\\Users\\Ann\\plans\\2026\\May.txt', '/C:/Users/Ann/plan.txt', '\\\\nas\\ann\\plan.txt'],
  // Only Windows separates folders by a backslash.
  ...['/home/ann/notes\\.env\\plan.txt', '/home/ann/12:30.txt', '/home/ann/and so on...'],
])('does not protect the path %s', (path) => {
  expect(isProtected(path)).toBe(false);
});

// `app/.git` stands for a file in place of the folder, so the pattern must also match where the
// path ends.
test.each(
  [
    ...['.bashrc', '.bash_profile', '.bashrc.d/a', '.profile', '.zshenv', '.zprofile', '.cshrc'],
    ...['.oh-my-zsh/custom/a.zsh', '.config/elvish/rc.elv', '.gnomerc', '.xinputrc', '.i3/config'],
    ...['.config/fish/conf.d/a.fish', '.config/powershell/profile.ps1', '.xprofile', '.xsessionrc'],
    ...[
      '.config/autostart/a.desktop',
      '.config/openbox/autostart',
      '.config/systemd/user/a.service',
    ],
    ...['Library/LaunchAgents/a.plist', 'app/.git/hooks/pre-commit', 'app/.git', '.gitconfig'],
    ...['.config/git/config', 'site.git/hooks/post-receive', 'app/.husky/pre-push'],
    ...['.npm/_npx/1/package.json', 'app/node_modules/a.js', '.config/uv/uv.toml'],
    '.local/lib/python3.12/site-packages/a.pth',
  ].map((path) => `/home/ann/${path}`),
)('a guest cannot write %s, which runs by itself', (path) => {
  expect(isStartupFile(path)).toBe(true);
});

// The drive is dropped and names are joined by `/`, so `C:\Program Files\Git\etc\bash.bashrc` is
// matched as `/program files/git/etc/bash.bashrc`.
test.each([
  ...['/etc/cron.d/a', '/private/etc/zshrc', '/etc/profile.d/a.sh', '/usr/lib/systemd/system/a'],
  ...['/Library/LaunchDaemons/a.plist', '/var/spool/cron/crontabs/ann'],
  'C:\\Users\\Ann\\AppData\\Roaming\\Microsoft\\Windows\\Start Menu\\Programs\\Startup\\a.bat',
  'C:\\Users\\Ann\\Documents\\WindowsPowerShell\\Microsoft.PowerShell_profile.ps1',
  ...['/C:/Users/Ann/.bashrc', 'C:\\Program Files\\Git\\etc\\bash.bashrc'],
])('a guest cannot write %s, which the system runs', (path) => {
  expect(isStartupFile(path)).toBe(true);
});

// `hooks/useName.ts` passes because a hook needs a hyphenated name without an ending, such as
// `pre-commit`, or the name `update`.
test.each([
  ...['/home/ann/plan.txt', '/home/ann/src/hooks/useName.ts', '/home/ann/.gitignore'],
  ...['/home/ann/profile.md', '/home/ann/app/systemd.md', '/home/ann/.github/workflows/a.yml'],
  ...[
    '/etc/nginx/nginx.conf',
    '/home/ann/app/library/scripts/a.ts',
    'C:\\Users\\Ann\\startup\\plan.txt',
  ],
])('a guest may write %s where the owner allows it', (path) => {
  expect(isStartupFile(path)).toBe(false);
});
