import { expect, test } from 'vitest';
import { belongsToSystem, findClosedName, hasPrivateKey } from './guestFileRules';

const isClosed = (path: string, home = '/home/ann', isFolder = false): boolean =>
  findClosedName({ home, linked: [] }, { path, isFolder }) !== null;

test.each([
  ...['.config/gh/hosts.yml', '.aws/credentials', '.vault-token', '.SSH/config', '.netrc~'],
  ...['app/.env.production', 'app/prod.env', 'app/.git/config', 'site.git/hooks/update'],
  ...['app/secrets.yml', 'app/terraform.tfstate', 'work/credentials.json', 'token.json'],
  ...['passwords.txt', 'My Passwords 2024.csv', 'Пароли.xlsx', 'client_secret_12.json'],
  ...['snap/code/a.json', 'Library/Keychains/a', 'Library/Mail', 'AppData/Local/a.txt'],
])('closes %s', (path) => {
  expect(isClosed(`/home/ann/${path}`)).toBe(true);
});

test.each([
  ...[
    'plan.txt',
    'src/ResetPassword.tsx',
    'src/passwords.ts',
    'Password policy.txt',
    'tokens.json',
  ],
  ...['Cookies/ginger.md', 'Secret Santa.txt', 'credentials/Form.tsx', 'tokens/colors.ts'],
  ...['app/.gitignore', 'app/.github/workflows/a.yml', 'app/.eslintrc.cjs', 'app/.env.example'],
  ...['app/library/a.ts', 'app/snap/snapcraft.yaml', 'Library/Mobile Documents/a.txt'],
  // Only Windows separates folders by a backslash.
  ...['notes\\.env\\plan.txt', '12:30.txt', 'and so on...'],
])('leaves %s open', (path) => {
  expect(isClosed(`/home/ann/${path}`)).toBe(false);
});

test('a folder is not closed for a name that a file with passwords would have', () => {
  expect(isClosed('/home/ann/app/credentials', undefined, true)).toBe(false);
  expect(isClosed('/home/ann/app/credentials')).toBe(true);
});

test.each([
  ['C:\\Users\\Ann\\.ssh\\config', true],
  ['C:\\Users\\Ann\\AppData\\Roaming\\gcloud\\a', true],
  ['C:\\plans\\x.env::$DATA', true],
  ['C:\\plans\\a.txt:more', true],
  ['C:\\plans\\.npmrc.', true],
  ['/C:/plans/x.env::$DATA', true],
  ['\\\\nas\\ann\\.aws\\config', true],
  ['C:\\Users\\Ann\\plans\\2026\\May.txt', false],
  ['/C:/Users/Ann/plan.txt', false],
  ['\\\\nas\\ann\\plan.txt', false],
])('on Windows, %s is closed: %s', (path, closed) => {
  expect(isClosed(path, 'C:\\Users\\Ann')).toBe(closed);
});

test.each([
  ['-----BEGIN OPENSSH PRIVATE KEY-----\nb3', true],
  ['{"private_key": "-----BEGIN PRIVATE KEY-----\\nMII"}', true],
  ['PuTTY-User-Key-File-3: ssh-ed25519', true],
  ['[Interface]\nPrivateKey = aB3=', true],
  ['-----BEGIN CERTIFICATE-----\nMII', false],
  ['Keep your PRIVATE KEY safe.', false],
])('finds private keys by the text: %j', (text, expected) => {
  expect(hasPrivateKey(text)).toBe(expected);
});

test.each([
  ...['/etc/cron.d/a', '/private/etc/zshrc', '/usr/lib/systemd/system/a', '/var/spool/cron/ann'],
  ...[
    '/Library/LaunchDaemons/a.plist',
    '/opt/homebrew/bin/node',
    '/home/ann/app/node_modules/a.js',
  ],
  ...['C:\\Program Files\\Git\\etc\\bash.bashrc', '/C:/Windows/Tasks/a.job'],
  'C:\\Users\\Ann\\OneDrive\\Documents\\WindowsPowerShell\\profile.ps1',
])('a guest cannot write %s', (path) => {
  expect(belongsToSystem(path)).toBe(true);
});

test.each([
  ...['/home/ann/etc/plan.txt', '/var/www/shop/index.html', '/srv/shop/a.php', '/root/plan.txt'],
  ...['/Users/Ann/Library/Mobile Documents/a.txt', '/run/media/ann/stick/a.txt', '/tmp/a.txt'],
  ...['C:\\Users\\Ann\\Windows\\plan.txt', '/home/ann/app/powershell/build.ps1'],
])('%s does not belong to the system', (path) => {
  expect(belongsToSystem(path)).toBe(false);
});
