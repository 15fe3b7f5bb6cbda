import { expect, test } from 'vitest';
import {
  createRedactionCounter,
  isSecretFileName,
  redactImportSecrets,
  redactImportValue,
  redactSecretText,
} from './redaction';
import { isSecretKeyName } from './secretNames';

const run = (letters: number) => 'aB3'.repeat(letters).slice(0, letters);
const redact = (text: string) => redactSecretText(text, 'history', createRedactionCounter());

test.each([
  ['private_key', `-----BEGIN RSA PRIVATE KEY-----\n${run(80)}\n-----END RSA PRIVATE KEY-----`],
  ['jwt', `eyJ${run(20)}.${run(20)}.${run(20)}`],
  ['webhook_secret', `whsec_${run(24)}`],
  ['api_key', `sk-${run(20)}`],
  ['api_key', `sk-ant-${run(20)}`],
  ['api_key', `sk_live_${run(16)}`],
  ['api_key', `ghp_${run(36)}`],
  ['api_key', `github_pat_${run(30)}`],
  ['api_key', `xoxb-${run(24)}`],
  ['api_key', 'AKIAABCDEFGHIJKLMNOP'],
  ['api_key', `AIza${run(35)}`],
  ['api_key', `hf_${run(34)}`],
  ['api_key', `SG.${run(22)}.${run(43)}`],
])('redacts a whole secret of the kind %s', (kind, secret) => {
  expect(redact(`before ${secret} after`)).toBe(`before [REDACTED_SECRET:${kind}] after`);
  expect(redact(`word${secret}`)).toContain(secret.startsWith('-') ? 'REDACTED' : secret);
});

test.each([
  [`My key: -----BEGIN PRIVATE KEY-----\n${run(80)}`, 'My key: [REDACTED_SECRET:private_key]'],
  [`Authorization: Bearer ${run(20)}`, 'Authorization: Bearer [REDACTED_SECRET:oauth_token]'],
  ['Пароль: кактус77', 'Пароль: [REDACTED_SECRET:password]'],
  ['password="hunter22"', 'password=[REDACTED_SECRET:password]"'],
  ['{"password": "hunter22"}', '{"password": [REDACTED_SECRET:password]"}'],
  ['postgres://emma:s3cret@db/x', 'postgres://[REDACTED_SECRET:password]db/x'],
  [`client_secret = '${run(16)}'`, 'client_secret = [REDACTED_SECRET:api_key]'],
  ['password: [REDACTED_SECRET:password]', 'password: [REDACTED_SECRET:password]'],
  ['DB_PASSWORD=hunter22', 'DB_PASSWORD=[REDACTED_SECRET:password]'],
  [`AWS_SECRET_ACCESS_KEY=${run(40)}`, 'AWS_SECRET_ACCESS_KEY=[REDACTED_SECRET:api_key]'],
  [`export JWT_SECRET="${run(20)}"`, 'export JWT_SECRET=[REDACTED_SECRET:api_key]'],
  [`bot token 123456789:${run(35)}`, 'bot token [REDACTED_SECRET:api_key]'],
  ['redis://:s3cret@cache:6379', 'redis://[REDACTED_SECRET:password]cache:6379'],
  ['Authorization: Basic YWRhOnNlY3JldA==', 'Authorization: Basic [REDACTED_SECRET:password]'],
  ['PGPASSWORD=hunter2x psql', 'PGPASSWORD=[REDACTED_SECRET:password] psql'],
  ['SMTP_PASS=hunter22', 'SMTP_PASS=[REDACTED_SECRET:password]'],
  ['dbPassword: "hunt;er 22"', 'dbPassword: [REDACTED_SECRET:password]"'],
  ["'password' => 'hunter22'", "'password' => [REDACTED_SECRET:password]'"],
  ['**Password:** hunter22', '**Password:** [REDACTED_SECRET:password]'],
  ['`DB_PASSWORD`: `hunter22`', '`DB_PASSWORD`: [REDACTED_SECRET:password]`'],
  ['<password>hunter22</password>', '<password>[REDACTED_SECRET:password]</password>'],
  ['my password is hunter22.', 'my password is [REDACTED_SECRET:password]'],
  ['curl -u ada:hunter22 x.example', 'curl -u ada:[REDACTED_SECRET:password] x.example'],
  ['JWT_SECRET=my$ecret!7', 'JWT_SECRET=[REDACTED_SECRET:api_key]'],
  ['ENCRYPTION_KEY=0a1b2c3d4e5f', 'ENCRYPTION_KEY=[REDACTED_SECRET:api_key]'],
  [`{"accessToken": "${run(16)}"}`, '{"accessToken": [REDACTED_SECRET:api_key]"}'],
  [`Authorization: token ${run(20)}`, 'Authorization: token [REDACTED_SECRET:password]'],
  [`Cookie: sid=${run(20)}; a=b`, 'Cookie: [REDACTED_SECRET:cookie]'],
  ['const accessToken = await getToken(user); auth: authOptions.forUsers', null],
  ['AUTH_TOKEN=$(cat file) PRIMARY_KEY=customer_identifier maxTokens: 100000000000', null],
  ['A password is important. Passwordless: everybody. <title>Tokens</title>', null],
  ['max_tokens=100000000000000, token_count: 123456789012345', null],
  ['password_required: always, secret_names = one-two-three-four', null],
  ['The token is short and the password is not here', null],
  ['interface Login { password: string; token?: string | null }', null],
  ['def login(password: str, token: str = None):', null],
  ["token = request.headers.get('Authorization'); password = request.form.get(…)", null],
  ['const password = await hash(plain, user); const apiKey = getSecretValue(user1);', null],
  ['$password = $request->input("password"); $token = $_POST["access_token1"];', null],
  ['password: process.env.DB_PASSWORD, token: import.meta.env.VITE_TOKEN_2', null],
  [`mysql --password=$DB_PASSWORD; DB_PASSWORD="\${PASSWORD_2}"`, null],
  ['password: string = "hunter22"', 'password: string = [REDACTED_SECRET:password]"'],
  ['password = login(password=hunter22', 'password = [REDACTED_SECRET:password]'],
  ['password: elephant', 'password: [REDACTED_SECRET:password]'],
  ['password: max.mustermann', 'password: [REDACTED_SECRET:password]'],
  ['password: strings', 'password: [REDACTED_SECRET:password]'],
  ['password: $ecret', 'password: [REDACTED_SECRET:password]'],
  ['Passwort für password: Sommer(2024)', 'Passwort für password: [REDACTED_SECRET:password]'],
  ['password: kT(w9!x)z%', 'password: [REDACTED_SECRET:password]'],
  ['Meet me at 10:30, see https://a.example/x?y=1', null],
])('redacts only the secret and keeps the text around it: %s', (text, expected) => {
  expect(redact(text)).toBe(expected ?? text);
  // The engine redacts texts again that the client has already redacted.
  expect(redact(redact(text))).toBe(expected ?? text);
});

test('scans long texts without hanging', () => {
  const start = performance.now();
  for (const piece of [
    'a.',
    'x-',
    'a_',
    'token_',
    'password-',
    '\n',
    'token ',
    'keyTokenAuth',
    'A_TOKEN=$',
    '<token>',
    'curl -u ',
    'eyJ',
    '-----BEGIN PRIVATE KEY-----',
  ]) {
    redact(piece.repeat(200_000 / piece.length));
  }
  expect(performance.now() - start).toBeLessThan(20_000);
});

test('detects secrets by their key names and redacts the values', () => {
  const secret = ['refreshToken', 'client_secret', 'Authorization', 'sessionId', 'password_hint'];
  const open = [
    'token_count',
    'max_tokens',
    'auth_status',
    'secret_names',
    'author',
    'budgetToken',
  ];
  expect([...secret, ...open].filter(isSecretKeyName)).toEqual(secret);

  const source = { apiKey: 123, client_secret: 'x', password: '', token: null, token_count: 7 };
  const { value, report } = redactImportValue(source);
  expect(value).toEqual({
    apiKey: '[REDACTED_SECRET:api_key]',
    client_secret: '[REDACTED_SECRET:webhook_secret]',
    password: '',
    token: null,
    token_count: 7,
  });
  expect(report).toMatchObject({ total_redacted: 2, by_kind: { api_key: 1, webhook_secret: 1 } });
  expect(redactImportValue(value).report.total_redacted).toBe(0);
});

test('keeps only the names and plain URLs of a connection', () => {
  const counter = createRedactionCounter();
  const source = JSON.parse(`{
    "__proto__": {"polluted": true},
    "mcp_servers": [{
      "url": "https://emma:pw@Mcp.example/sse?key=1#top",
      "headers": {"X-Api-Key": "abc", "X-Empty": ""}
    }],
    "headers": {"X-Api-Key": "abc", "X-Name": "Emma"}
  }`);
  expect(redactImportSecrets(source, 'profile', counter)).toEqual({
    mcp_servers: [
      {
        url: 'https://mcp.example/sse',
        headers: { 'X-Api-Key': '[REDACTED_SECRET:generic_credential]', 'X-Empty': '' },
      },
    ],
    headers: { 'X-Api-Key': '[REDACTED_SECRET:api_key]', 'X-Name': 'Emma' },
  });
  expect(counter.report().samples).toEqual([
    { scope: 'connection', kind: 'generic_credential', count: 2 },
    { scope: 'profile', kind: 'api_key', count: 1 },
  ]);
});

test('recognizes key files by their names', () => {
  const names = ['.env', 'app/.env.local', 'id_rsa', 'ID_ED25519.pub', 'a/server.PEM', 'x.key'];
  expect(names.filter(isSecretFileName)).toEqual(names);
  expect(['environment.md', 'key.txt', 'my_id_rsa_notes.md'].filter(isSecretFileName)).toEqual([]);
});
