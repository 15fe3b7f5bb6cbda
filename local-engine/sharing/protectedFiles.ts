const credentialFolders = [
  ...['.ssh', '.gnupg', '.pki', '.password-store', '.aws', '.azure', '.oci', '.kube', '.docker'],
  ...['.terraform.d', '.vault', '.mozilla', '.thunderbird', 'keyrings', 'keychains', 'kwalletd'],
  // Programs that store credentials in their folder below `.config`.
  ...[
    ...['gh', 'glab-cli', 'hub', 'gcloud', 'doctl', 'rclone', 'op', 'sops', 'stripe', 'heroku'],
    ...['google-chrome', 'chromium', 'BraveSoftware', 'microsoft-edge', 'Bitwarden', '1Password'],
  ].map((name) => `.config/${name}`),
  ...['Google/Chrome', 'Firefox', 'BraveSoftware', 'Microsoft Edge', '1Password', 'Bitwarden'].map(
    (name) => `Library/Application Support/${name}`,
  ),
  ...[
    ...['Google/Chrome', 'Chromium', 'BraveSoftware', 'Microsoft/Edge', 'Vivaldi', '1Password'],
    ...['Microsoft/Credentials', 'Microsoft/Vault', 'heroku'],
  ].map((name) => `AppData/Local/${name}`),
  ...[
    ...['Mozilla', 'Thunderbird', 'Opera Software', 'Bitwarden', '1Password', 'GitHub CLI'],
    ...['gcloud', 'gnupg', 'doctl', 'rclone', 'sops', 'glab-cli', 'terraform.d'],
    ...['Microsoft/Credentials', 'Microsoft/Vault', 'Microsoft/Protect', 'Microsoft/Crypto'],
    ...['Microsoft/SystemCertificates'],
  ].map((name) => `AppData/Roaming/${name}`),
  'Windows/System32/config',
];

const credentialFiles = [
  ...['.netrc', '_netrc', '.npmrc', '.yarnrc', '.yarnrc.yml', '.pypirc', '.git-credentials'],
  ...['.pgpass', '.my.cnf', '.mylogin.cnf', '.htpasswd', '.s3cfg', '.boto', '.vault-token'],
  ...['.terraformrc', '.envrc', '.cargo/credentials', '.gem/credentials', '.m2/settings.xml'],
  ...['.gradle/gradle.properties', '.git/config', 'NuGet.Config', 'rclone.conf', 'auth.json'],
  ...['wp-config.php', 'etc/shadow', 'logins.json', 'key4.db', 'cookies.sqlite', 'Login Data'],
];

const credentialPatterns = [
  /^.*\.env(\..+)?$/,
  /^id_(rsa|dsa|ecdsa|ed25519).*$/,
  /^.+\.(pem|key|p8|p12|pfx|ppk|jks|keystore|kdbx?|keychain(-db)?|tfstate|ovpn|agekey)$/,
  // Shell histories often contain typed passwords and keys.
  /^\..*history$|^(fish|consolehost)_history(\.txt)?$/,
  /^(.*[^a-z])?(access|api|auth|refresh)?[-_.]?tokens?(\.(json|txt|pickle))?$/,
];

const credentialWords =
  /(^|[^a-zа-яё])(passwords?|passwd|credentials?|secrets|client.secret|service.account|парол[ьи])([^a-zа-яё]|$)/;
const sourceFile =
  /\.(c|cc|cpp|cs|css|go|h|html?|java|[cm]?[jt]sx?|kt|php|py|rb|rs|scss|svelte|swift|vue)$/;

const credentialPaths = new Set(
  [...credentialFolders, ...credentialFiles].map((path) => path.toLowerCase()),
);

/** Removes endings such as `.bak`, so that backup copies of protected files are protected too. */
const withoutBackupSuffix = (name: string): string =>
  name.replace(/(~|\.(bak|old|orig|save|sw[a-p]))+$/, '');

/** The beginning of an absolute path on Windows. Servers write it as `/C:/`. */
const windowsRoot = /^(\/?[a-z]:|\\\\)/;

/** Returns the names in an absolute path in lower case, with what begins it on Windows. */
function splitPath(path: string): { root: string; way: string; parts: string[] } {
  const [root = ''] = windowsRoot.exec(path.toLowerCase()) ?? [];
  const way = path.toLowerCase().normalize('NFC').slice(root.length);
  return { root, way, parts: way.split(root ? /[\\/]/ : '/').map(withoutBackupSuffix) };
}

/**
 * Returns whether an absolute path may contain passwords or keys. Guests cannot open it, even
 * inside a shared folder.
 */
export function isProtected(path: string): boolean {
  const { root, way, parts } = splitPath(path);
  // On Windows, `x.pem::$DATA` is another name of `x.pem`, and so is `x.pem.` with dots or blanks
  // at its end.
  if (root && /:|[. ]([\\/]|$)/.test(way)) return true;
  return parts.some(
    (part, index) =>
      credentialPatterns.some((pattern) => pattern.test(part)) ||
      // Source code about passwords is not secret itself.
      (credentialWords.test(part) && !sourceFile.test(part)) ||
      [1, 2, 3, 4].some((length) =>
        credentialPaths.has(parts.slice(index, index + length).join('/')),
      ),
  );
}

/** What is run without anybody starting it, in lower case and with "/" between the names. */
const startupFiles = [
  // Shells
  /\/\.(bash|zsh|z?profile|z?log(in|out)|[a-z]{0,3}shrc|shinit|inputrc|pam_environment)/,
  /\/\.(config\/(fish|nushell|powershell|elvish|xonsh)|elvish|oh-my-(bash|zsh))\/|\/documents\/(windows)?powershell\/|profile\.ps1$/,
  // Linux
  /\/\.(x(initrc|inputrc|profile|serverrc|session)|gnomerc$|forward$|procmailrc$)/,
  /\/autostart(-scripts)?(\/|$|\.sh$)/,
  /\/\.config\/(environment\.d|plasma-workspace|i3|sway|hypr|bspwm|awesome|qtile|river|niri)\//,
  /\/\.(i3|fluxbox|xmonad)\/|\/\.config\/user-dirs\.dirs$/,
  /\/(etc|lib|run|share|\.config)\/(systemd|dbus-1)\/|\/var\/(at|spool\/(at|(ana)?cron))\//,
  /\/etc\/((ana)?cron|profile|environment|bash|zsh|z?login|[ck]sh|rc|init|ld\.so|udev|pam|sudoers|x11|xdg)/,
  /\/etc\/(apt|logrotate|network|periodic|update-motd|gitconfig)/,
  // macOS
  /\/library\/(launchagents|launchdaemons|startupitems|scripts\/folder action scripts)\/|\.loginitems\.plist$/,
  // Windows
  /\/start menu\/programs\/startup\/|\/windows\/(system32|tasks)\//,
  // Libraries and caches, from which programs such as `npx` and `uvx` load their parts
  /\/(node_modules|(site|dist)-packages|\.cache|\.npm|npm-cache|\.bun|library\/caches)\//,
  /\/(\.config|\.local\/share|appdata\/(local|roaming))\/uv\//,
  // Git: its folder, a file in place of this folder, settings and hooks
  /\.git(\/|$)|\/\.gitconfig$|\/(\.config|programdata|program files)\/git\//,
  /\/(\.husky|\.githooks)\/|\/hooks\/([a-z0-9]+-[a-z-]+|update)$/,
];

/**
 * Returns whether a shell, the system or Git runs the file by itself. Guests cannot write it, because
 * their text would become a program on the owner's computer.
 */
export function isStartupFile(path: string): boolean {
  const way = `/${splitPath(path).parts.filter(Boolean).join('/')}`;
  return startupFiles.some((pattern) => pattern.test(way));
}

/** Returns whether a program can consist of files with this name, in lower case. */
export const isSourceFile = (name: string): boolean =>
  sourceFile.test(name) || /\.(sh|ps1|bat|cmd|com|exe)$/.test(name);

export const hasPrivateKey = (text: string): boolean => /-----BEGIN [A-Z ]*PRIVATE KEY/.test(text);
