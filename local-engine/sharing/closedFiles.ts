/** Folders in which programs keep keys and what else lets somebody in. */
const folders = [
  ...['.ssh', '.gnupg', '.pki', '.password-store', '.aws', '.azure', '.oci', '.kube', '.docker'],
  ...['.terraform.d', '.vault', '.mozilla', '.thunderbird', 'keyrings', 'keychains', 'kwalletd'],
  // Each has a folder of its own for what people set up.
  ...[
    ...['gh', 'glab-cli', 'hub', 'gcloud', 'doctl', 'rclone', 'op', 'sops', 'stripe', 'heroku'],
    ...['google-chrome', 'chromium', 'BraveSoftware', 'microsoft-edge', 'Bitwarden', '1Password'],
  ].map((name) => `.config/${name}`),
  ...['Google/Chrome', 'Firefox', 'BraveSoftware', 'Microsoft Edge', '1Password', 'Bitwarden'].map(
    (name) => `Library/Application Support/${name}`,
  ),
];

/** Files that hold a password or a key by what they are for. */
const files = [
  ...['.netrc', '_netrc', '.npmrc', '.yarnrc', '.yarnrc.yml', '.pypirc', '.git-credentials'],
  ...['.pgpass', '.my.cnf', '.mylogin.cnf', '.htpasswd', '.s3cfg', '.boto', '.vault-token'],
  ...['.terraformrc', '.envrc', '.cargo/credentials', '.gem/credentials', '.m2/settings.xml'],
  ...['.gradle/gradle.properties', '.git/config', 'NuGet.Config', 'rclone.conf', 'auth.json'],
  ...['wp-config.php', 'etc/shadow', 'logins.json', 'key4.db', 'cookies.sqlite', 'Login Data'],
];

const patterns = [
  /^.*\.env(\..+)?$/,
  /^id_(rsa|dsa|ecdsa|ed25519).*$/,
  /^.+\.(pem|key|p8|p12|pfx|ppk|jks|keystore|kdbx?|keychain(-db)?|tfstate|ovpn|agekey)$/,
  // What was typed at a prompt often holds both.
  /^\..*history$|^fish_history$/,
  /^(.*[^a-z])?(access|api|auth|refresh)?[-_.]?tokens?(\.(json|txt|pickle))?$/,
];

const speaksOfThem =
  /(^|[^a-zа-яё])(passwords?|passwd|credentials?|secrets|client.secret|service.account|парол[ьи])([^a-zа-яё]|$)/;
/** Such a file tells how a program deals with them. */
const isSource =
  /\.(c|cc|cpp|cs|css|go|h|html?|java|jsx?|kt|mjs|php|py|rb|rs|scss|svelte|swift|tsx?|vue)$/;

const places = new Set([...folders, ...files].map((place) => place.toLowerCase()));

/** An editor or a careful person leaves copies beside a file. */
const withoutCopy = (name: string): string =>
  name.replace(/(~|\.(bak|old|orig|save|sw[a-p]))+$/, '');

/** Whether passwords or keys lie there. Such a place stays closed in every folder that is opened. */
export function isClosed(path: string): boolean {
  const parts = path.toLowerCase().normalize('NFC').split('/').map(withoutCopy);
  return parts.some(
    (part, index) =>
      patterns.some((pattern) => pattern.test(part)) ||
      (speaksOfThem.test(part) && !isSource.test(part)) ||
      [1, 2, 3, 4].some((length) => places.has(parts.slice(index, index + length).join('/'))),
  );
}

/** Whether a text is a key, whatever its file is called. */
export const holdsKey = (text: string): boolean => /-----BEGIN [A-Z ]*PRIVATE KEY/.test(text);
