import { generateKeyPairSync } from 'node:crypto';
import { posix } from 'node:path';
import { expect, test } from 'vitest';
import type { Disk } from '../integrations/computers/sharedFolder';
import {
  belongsToSystem,
  findChangeQuestion,
  findClosedName,
  findPlace,
  isClosedBySystem,
  requireOpen,
  requireWritable,
} from './guestFileRules';
import { hasSecrets } from './secretFiles';

const isClosed = (path: string, home = '/home/ann', isFolder = false): boolean =>
  findClosedName({ home, linked: [] }, { path, isFolder }) !== null;

test.each([
  ...['.config/gh/hosts.yml', '.aws/credentials', '.vault-token', '.SSH/config', '.netrc~'],
  ...['app/.env.production', 'app/prod.env', 'app/.git/config', 'site.git/hooks/update'],
  ...['app/secrets.prod.yml', 'app/terraform.tfvars', 'terraform.tfstate.17.backup'],
  ...['app/secrets.yml', 'app/terraform.tfstate', 'work/credentials.json', 'token.json'],
  ...['passwords copy.txt', 'Пароли — копия.txt', 'app/terraform.tfstate.backup'],
  ...['i18n/work/passwords.txt', 'i18n/prod.env', 'locales/credentials.json'],
  ...['passwords.txt', 'My Passwords 2024.csv', 'Пароли.xlsx', 'client_secret_12.json'],
  ...['Passwords.rtf', 'passwords.numbers', '.notes.toml', 'app/.secrets.toml', 'app/.env.yml'],
  ...['snap/code/a.json', 'Library/Keychains/a', 'Library/Mail', 'AppData/Local/a.txt'],
  ...['Пароли от сайтов.txt', 'Passwords for everything.txt', 'All passwords of Ann.docx'],
  ...['Passwort.txt', 'Passwortliste.xlsx', 'Пароль.txt', 'Password list.xlsx', 'My password.txt'],
  ...['token.pickle', 'data.1pif', 'export.1pux', 'vault.enpassdb', 'pwsafe.psafe3'],
  ...['Passwörter Familie.xlsx', 'Passwo\u0308rter Familie.xlsx', 'Work passwords copy.txt'],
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
  ...[
    'app/.env.local.example',
    'app/.markdownlint-cli2.jsonc',
    'app/.mypy.ini',
    'app/.node-version',
  ],
  ...['app/src/i18n/en/password.json', 'app/locales/ru/passwords.json'],
  ...[
    'app/locales/de/passwords-reset.json',
    'app/passwords_controller.rb',
    'app/src/passwords.test.ts',
  ],
  ...['app/src/passwords.astro', 'passwords.ipynb'],
  ...['src/PasswordField.tsx', 'How passwords leak.txt', 'Пароль от сайта не приходит.txt'],
  ...['app/secrets.example.yml', 'app/terraform.tfvars.example', 'app/.coveragerc'],
  ...['app/docs/secrets.md', 'app/docs/token.md'],
  ...['Cookies/ginger.md', 'Secret Santa.txt', 'credentials/Form.tsx', 'tokens/colors.ts'],
  ...['app/.gitignore', 'app/.github/workflows/a.yml', 'app/.eslintrc.cjs', 'app/.env.example'],
  ...[
    'app/.pre-commit-config.yaml',
    'app/.mocharc.json',
    'app/.markdownlint.json',
    'app/.travis.yml',
  ],
  ...['app/.babelrc', 'app/.browserslistrc', 'app/.changeset/a.md', 'app/.vitepress/config.mts'],
  ...['app/.swcrc', 'app/.lintstagedrc', 'app/.releaserc', 'app/.nojekyll', 'app/.tool-versions'],
  ...['app/data/token.csv', 'app/passwords.vue', 'app/users/[id]/library/page.tsx'],
  ...['app/library/a.ts', 'app/snap/snapcraft.yaml', 'Library/Mobile Documents/a.txt'],
  // Only Windows separates folders by a backslash.
  ...['notes\\.env\\plan.txt', '12:30.txt', 'and so on...'],
])('leaves %s open', (path) => {
  expect(isClosed(`/home/ann/${path}`)).toBe(false);
});

// Servers return a path as it was asked for, also one that their disk takes for another.
test.each([
  ['/C:/Users/ann/shop/ENV~1', '.env', 'closed'],
  ['/C:/Users/ann/shop/PASSWO~1.TXT', 'passwords.txt', 'closed'],
  ['/Users/ann/shop/paſſwords.txt', 'passwords.txt', 'closed'],
  ['/Users/ann/shop/Bu\u0308ro.txt', 'B\u00dcRO.txt', 'open'],
  ['/C:/Users/ann/shop/plan.txt', 'Plan.txt', 'open'],
  ['/home/ann/shop/plan~', 'plan~', 'open'],
])('on a server, %s is not %s under another name: %s', async (path, name, expected) => {
  const names = ['C:', 'Users', 'ann', 'home', 'shop', name];
  const disk: Partial<Disk> = {
    paths: posix,
    resolve: async (asked) => asked,
    list: async () => names.map((one) => ({ name: one, kind: 'file', size: 1, modifiedAt: 0 })),
    stat: () => Promise.reject(new Error('There is no such file.')),
  };
  const place = await findPlace(disk as Disk, posix.dirname(posix.dirname(path)), true);
  const opened = requireOpen(place, { path, isFolder: false });
  expect(
    await opened.then(
      () => 'open',
      () => 'closed',
    ),
  ).toBe(expected);
});

test('keys are closed in a home folder that is the whole disk', () => {
  expect([isClosed('/.npmrc', '/'), isClosed('/plan.txt', '/')]).toEqual([true, false]);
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
  ...['/Users/Ann', '/System/Volumes/Data/Users/Ann', '/Users/Ben', '/Volumes/Backup/Users/Ann'],
])('on a Mac, programs’ keys in %s are closed', (home) => {
  expect(isClosed(`${home}/Library/Application Support/a/settings.json`, '/Users/Ann')).toBe(true);
  expect(isClosed(`${home}/Library/Mobile Documents/May.txt`, '/Users/Ann')).toBe(false);
});

const key = 'aB3/'.repeat(16);
const encode = (text: string) => Buffer.from(text).toString('base64');
const privateKey = `-----BEGIN PRIVATE KEY-----\n${key}\n${key}\n-----END PRIVATE KEY-----`;
const savedPasswords = `name,url,username,password\n${'Shop,https://a.example,ann,a\n'.repeat(9)}`;
const rsa = generateKeyPairSync('rsa', { modulusLength: 2048 });
const der = rsa.privateKey.export({ type: 'pkcs8', format: 'der' });
const token = '8f14e45fceea167a5a36dedd4bea2543';
const toLines = (text: string, end: string) => text.replace(/.{76}/g, `$&${end}`);
const manifest = (data: string) => `apiVersion: v1\n${data}\nkind: Secret\nmetadata: {}`;
test.each([
  [`-----BEGIN OPENSSH PRIVATE KEY-----\n${key}`, true],
  [`{"private_key": "-----BEGIN PRIVATE KEY-----\\n${key}"}`, true],
  [`${key}\naB==\n-----END RSA PRIVATE KEY-----`, true],
  [`${key}\n=a1B2\n-----END PGP PRIVATE KEY BLOCK-----`, true],
  ['PuTTY-User-Key-File-3: ssh-ed25519', true],
  [JSON.stringify({ kty: 'EC', d: 'aB3-'.repeat(11) }), true],
  // The bytes of files with marks of their encoding
  [Buffer.from('\ufeffPuTTY-User-Key-File-3: ssh-ed25519', 'utf16le').toString('latin1'), true],
  [Buffer.from('\ufeffname,url,username,password\n').toString('latin1'), true],
  [`[Interface]\nPrivateKey = ${key.slice(20)}`, true],
  [`    client-key-data: ${key}`, true],
  [`Access key ID,Secret access key\nAKIAJ7RTQ3EXJ4WLKPQA,${key.slice(24)}`, true],
  ['name,url,username,password,note\nShop,https://shop.example,ann,a', true],
  ['name;url;username;password;note\nShop;https://shop.example;ann;a;', true],
  ['"uris": [{ "uri": "https://shop.example" }],\n"username": "ann",\n"password": "kite-77"', true],
  ['<name>Home</name><keyMaterial>sunshine</keyMaterial>', true],
  ['<key>Password</key>\n<string>sunshine</string>', true],
  ['<AutoLogon><Password><Value>kite-77</Value></Password></AutoLogon>', true],
  [`<key>Password</key>\n<string></string><password>\${shop.password1}</password>`, false],
  ['<Password>Passwort</Password><password>test1234</password>', false],
  ['<label>Password</label><b>Step-2</b>', false],
  ['{"secret":"MFRGGZDFMZTWQYLB","algo":"SHA1"}', true],
  ['otpauth://totp/Shop:ann?secret=MFRGGZDFMZTWQYLB&issuer=Shop', true],
  ['otpauth://totp/Shop:ann?secret=JBSWY3DPEHPK3PXP', false],
  ['{"auths": {\n\t"https://a.example": {\n\t"auth": "YW5uOmtpdGUtNzc="}}}', true],
  [`-----BEGIN OpenVPN Static key V1-----\n${'3f2a9c0b7de14588'.repeat(2)}\n`, true],
  [`-----BEGIN PGP PRIVATE KEY BLOCK-----\n\n${key}`, true],
  [`-----BEGIN PGP PUBLIC KEY BLOCK-----\n\n${key}`, false],
  ['<Key>Password</Key>\n<Value ProtectInMemory="True">kite-77</Value>', true],
  // RoboForm, Enpass, Proton Pass and Kaspersky
  ['Name,Url,MatchUrl,Login,Pwd,Note,Folder\nShop,https://shop.example,,ann,a', true],
  ['"Title","Field","Value","Field","Value","Note"\n"Shop","Password","kite-77"', true],
  ['"sensitive": 1,\n"type": "password",\n"uid": 11,\n"value": "kite-77"', true],
  ['{"itemEmail":"","password":"kite-77","urls":["https://shop.example"]}', true],
  ['"Title","Login","Password","Website Address"\n"Shop","ann","kite-77","a.example"', true],
  ['<User>ann</User><Pass encoding="base64">a2l0ZS03Nw==</Pass>', true],
  ['{"value":"kite-77","name":"password","type":"P","designation":"password"}', true],
  ['Website name: Shop\nLogin name: \nLogin: ann\nPassword: kite-77\nComment: ', true],
  // Settings of connected programs
  [
    `{"mcpServers": {"notes": {"env": {"NOTES_TOKEN": "${key.slice(48)}ntn_47114711a1b2c3"}}}}`,
    true,
  ],
  ['{"servers": {"a": {"headers": {"Authorization": "Bearer ntn_47114711a1b2c3"}}}}', true],
  ['{"mcpServers": {"a": {"args": ["a", "--api-key",\n"ntn_47114711a1b2c3"]}}}', true],
  ['[mcp_servers.notes.env]\nNOTES_TOKEN = "ntn_47114711a1b2c3"', true],
  ['{"mcpServers": {"notes": {"env": {"NOTES_TOKEN": "<your-notes-token-1>"}}}}', false],
  ['{"mcpServers": {"files": {"command": "npx", "args": ["files", "/home/ann2/a"]}}}', false],
  ["SECRET_KEY = 'django-insecure-4v8#k2$x!b1m9q7z0w3e5r6t8y2u4i6o8p0a1s3d5f7g9h'", true],
  ['API_TOKEN = "test-token-1234567890"', false],
  ['password: 4829104857382910', true],
  ['API_KEY=my-dummy-1234567890abcdef', false],
  // In Base64: a certificate in one line, an attachment of a mail, and settings in JSON
  [`  tls.key: ${encode(privateKey)}`, true],
  [`Content-Disposition: attachment\r\n\r\n${toLines(encode(savedPasswords), '\r\n')}`, true],
  [JSON.stringify({ a: toLines(encode(savedPasswords), '\n') }), true],
  [manifest(`data:\n  login: ${encode('kite-77')}`), true],
  [manifest('data:\n  login: {{ .Values.login | b64enc }}'), false],
  [`"integrity": "sha512-${encode(key.slice(0, 64))}"`, false],
  [`<img src="data:image/png;base64,${encode(`\x89PNG\r\n\x1a\n${savedPasswords}`)}">`, false],
  ['postgres://shop:kite-77-blue@db.example:5432/shop', true],
  ['DATABASE_URL="mysql://ann:sesam%2B4711@localhost/shop"', true],
  ['redis://:kite-77-blue@cache', true],
  ['postgres://user:password@localhost', false],
  ['postgres://app:changeme@db', false],
  ['postgres://shop:shop123@localhost/shop', false],
  [
    `postgres://shop:\${DB_PASSWORD}@db, mysql://root:my-secret-pw@db, ftp://<name>:<word>@a`,
    false,
  ],
  ['http://localhost:4873/@tolva/a, https://a.example:80, ann@b.example', false],
  ['{"type": "password", "label": "Password", "value": ""}', false],
  [
    'aws_access_key_id = AKIAIOSFODNN7EXAMPLE\naws_secret_access_key = wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY',
    false,
  ],
  // Keys of other stores, of a database, a wallet, a chat, a mail service and Google
  [`aws_access_key_id = DO00ABCD\naws_secret_access_key = ${key}`, true],
  [`Endpoint=sb://a.example/;SharedAccessKey=${key}`, true],
  [`userPWD="${key}"`, true],
  [`PRIVATE_KEY = "0x${'9f86d081'.repeat(8)}"`, true],
  [`Bot("6123456789:AAHk3l2mPq9rXyZ0aBcD1eFgH2iJkL3mNoP")`, true],
  ['"SG.ngeVfQFYQlKU0ufo8x5d1A.TwL2iGABf9DHoTf-09kqeF8tAmbihYzrnopKc"', true],
  ['{"access_token": "ya29.a0AfH6SMBx3kd9sdf8s7df6sd5f4sd3f2sd1f0sdf9"}', true],
  ['\x94\x8c\x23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\x94', true],
  // Tokens in code
  [`return ['api' => ['secret' => '${token}']];`, true],
  [`define('API_SECRET_KEY', '${token}');`, true],
  [`const apiKey: string = process.env.API_KEY || '${token}';`, true],
  [`os.environ["API_KEY"] = "${token}"`, true],
  [`<apiKey>${token}</apiKey>`, true],
  [`headers = {"Authorization": "Token ${token}"}`, true],
  [`[{url:"ResetPassword.js",revision:null},{url:"a.js",revision:"${token}"}]`, false],
  [`const password = form.password;\nconst hash = '${token}';`, false],
  ['<input type="password" class="w-full new-password-r12" />', false],
  ['Tolva is ready: http://127.0.0.1:18899/pair#code=ABCD-EFGH-JKLM', true],
  ['Email to ann@a.example (not sent, because …): 481 516 is your code', true],
  // Private keys in binary form
  [der.toString('latin1'), true],
  [`<RSA>${der.toString('base64')}</RSA>`, true],
  [
    generateKeyPairSync('ec', { namedCurve: 'P-256' })
      .privateKey.export({ type: 'pkcs8', format: 'der', cipher: 'aes-256-cbc', passphrase: 'a' })
      .toString('latin1'),
    true,
  ],
  [rsa.publicKey.export({ type: 'pkcs1', format: 'der' }).toString('latin1'), false],
  // What `gpg` exports: a secret key, and a public one
  [Buffer.from('950398046b36744c010800bf62ce6b69', 'hex').toString('latin1'), true],
  [Buffer.from('99010d046b36744c010800bf62ce6b69', 'hex').toString('latin1'), false],
  // What code has instead of keys
  ["theme = { token: 'spacing-100-200-large' }", false],
  ['const token = createToken32Bytes64Chars(user);', false],
  ["const password = 'correct-horse-12-battery-34';", false],
  ["SECRET_KEY = 'django-insecure-42-17#k2$x!b1m9q7z0w3e5r6t8y2u4i6o8p0a1s3'", true],
  ['token: abcdefghijkl-1234.a1b2c3d4e5f6', true],
  ['PWD=/home/ann2/git/shop-2026-1', false],
  ['{"token": "3fa85f64-5717-4562-b3fc-2c963f66afa6"}', false],
  ['{"token": "7c1e88d0-93b4-4f0a-8a52-5be20d9f6c31"}', true],
  [
    "token = 'eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9.eyJzdWIiOiIxMjM0NTY3ODkwIn0.dozjgNryP4J3jVmNHl0w5N'",
    false,
  ],
  ["token = createToken1234567890(); secret = 'a1b2c3d4e5f6a7b8'", true],
  ['name,email,password\nann,ann@shop.example,a', false],
  ['const url = form.url, password = form.password;', false],
  ["if (key.startsWith('-----BEGIN PRIVATE KEY-----'))", false],
  ['PrivateKey = load_key(path)', false],
  ['-----BEGIN CERTIFICATE-----\nMII', false],
  ['Keep your PRIVATE KEY safe.', false],
])('finds private keys by the text: %j', (text, expected) => {
  expect(hasSecrets(text)).toBe(expected);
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
  ...['\\\\nas\\ann\\PowerShell\\profile.ps1', '/mnt/c/Users/Ann/PowerShell/profile.ps1'],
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

test.each([
  ['/opt/shop', '/opt/shop/index.html', false],
  ['/usr/share/nginx/html', '/usr/share/nginx/html/a/b.html', false],
  ['/run/user/1000/gvfs/smb-share:server=nas', '/run/user/1000/gvfs/smb-share:server=nas/a', false],
  ['/opt/shop', '/opt/shop/node_modules/a.js', true],
  ['/opt', '/opt/homebrew/share/a', true],
  ['/usr/share/nginx/html', '/usr/share/nginx/html/lib/jquery.js', false],
  ['/etc/nginx', '/etc/nginx/nginx.conf', true],
  ['/usr/lib/systemd', '/usr/lib/systemd/system/a.service', true],
  ['/home/ann', '/usr/share/a', true],
])('if %s is lent, %s is closed by the system: %s', (lent, path, isClosed) => {
  expect(isClosedBySystem(path, lent === '/home/ann' ? [] : [lent])).toBe(isClosed);
});

/** A disk with folders only. */
const emptyDisk = {
  paths: posix,
  resolve: async (path: string) => path,
  list: async () => [],
  stat: async () => {
    throw new Error('There is no such file.');
  },
} as Partial<Disk> as Disk;

test.each<[what: string, codeFolders: string[], asked: string | null]>([
  ['none', [], '/home/ann/git/shop'],
  ['this folder', ['/home/ann/git/shop'], null],
  ['one around it', ['/home/ann/git'], null],
  ['one with a similar name', ['/home/ann/git/sho'], '/home/ann/git/shop'],
])('with a yes for %s, the owner is asked as needed', async (_, codeFolders, asked) => {
  const place = await findPlace(emptyDisk, '/home/ann');
  const file = { path: '/home/ann/git/shop/a.js', isFolder: false };
  const lent = ['/home/ann', '/home/ann/git', '/home/ann/git/shop'];
  const scope = { tolva: [], lent, serverId: null, codeFolders };
  const question = await findChangeQuestion(place, file, scope);
  expect(question?.codeFolder?.path ?? null).toBe(asked);
});

test.each([
  ['share/jupyter/kernels/python3/kernel.json', true],
  ['lib/python3.13/site-packages/a.pth', true],
  ['plot.py', false],
])('a project in the folder of its Python closes %s: %s', async (name, isClosed) => {
  const mark = { name: 'pyvenv.cfg', kind: 'file', size: 0, modifiedAt: 0 } as const;
  const disk: Disk = {
    ...emptyDisk,
    stat: async (path) => (path === '/home/ann/py/pyvenv.cfg' ? mark : emptyDisk.stat(path)),
  };
  const place = await findPlace(disk, '/home/ann', true);
  const file = { path: `/home/ann/py/${name}`, isFolder: false };
  const writing = requireWritable(place, file, { tolva: [], lent: ['/home/ann/py'] });
  expect(await writing.catch(() => 'closed')).toBe(isClosed ? 'closed' : undefined);
});

test('many files in a folder need no more looks at the disk than one', async () => {
  let looks = 0;
  const stat = (path: string) => {
    looks += 1;
    return emptyDisk.stat(path);
  };
  const disk = { ...emptyDisk, stat };
  const place = await findPlace(disk, '/home/ann');
  const check = (name: string) =>
    requireOpen(place, { path: `/home/ann/git/shop/src/${name}`, isFolder: false });
  await check('a.ts');
  const looksForOne = looks;
  for (let index = 0; index < 100; index += 1) await check(`${index}.ts`);
  expect([looksForOne > 0, looks]).toEqual([true, looksForOne]);
});
