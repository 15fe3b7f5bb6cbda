// What may be lent of a computer. The client builds its requests with these limits, and the engine
// applies them to every request.

export const MAX_LENT_FOLDERS = 10;
export const MAX_LENT_APPS = 12;

/** Guests never get access to these. */
export const ALWAYS_CLOSED = ['passwords', 'keys', 'file_delete'];

/**
 * The names with a dot that people work on in a project. Start files and keys have no ending, as in
 * `.bashrc` and `.npmrc`, but most settings of a project have that of their format.
 */
const openDotNames = new RegExp(
  `^\\.(${[
    '(?!env|secrets|credentials)[\\w-]+\\.(ya?ml|toml|ini|cfg|jsonc)|[a-z-]+rc\\.(json|[cm]?[jt]s)',
    '[a-z]*ignore|gitattributes|gitkeep|nojekyll|github|circleci|changeset|editorconfig|storybook|vitepress|well-known',
    'env(\\.[a-z]+)?\\.(example|sample|template)|nvmrc|(node|python|ruby)-version|tool-versions',
    '([a-z-]+lint|prettier|babel|swc|lintstaged|release|browserslist|jshint|htmlhint|shellcheck|coverage)(rc)?(\\.json)?|flake8|clang-(format|tidy)',
  ].join('|')})$`,
);

const isClosedName = (name: string): boolean =>
  (/^\.+[^.]/.test(name) && !openDotNames.test(name)) ||
  /\.git$|^(appdata|application data|local settings)$/.test(name);

/**
 * Directly in the home folder, every name with a dot belongs to programs. `~/Library` does too, except for
 * the folders of iCloud and other clouds in it. Macs show it under several names, such as
 * `/System/Volumes/Data/Users/Ann/Library`.
 */
const programFolder =
  /^(~\/(snap|\..*)|(~|\/(.*\/)?users\/[^/]+)\/library(?!\/(mobile documents|cloudstorage)(\/|$))|\/proc)(\/|$)/;

/**
 * Returns whether a path leads to what programs store for themselves: their keys, settings, caches
 * and start files. Guests can neither read nor write it. The names are separated by "/", and `~` is the
 * home folder.
 */
export function belongsToPrograms(path: string): boolean {
  const way = path.toLowerCase();
  return programFolder.test(way) || way.split('/').some(isClosedName);
}

const systemFolder = new RegExp(
  `^(/private)?/(${[
    'bin|boot|dev|etc|lib[^/]*|nix|opt|proc|run(?!/media/)|sbin|snap|sys|usr',
    'var/(at|cache|cron|db|lib|run|spool)|applications|library|system',
  ].join('|')})(/|$)`,
);
const windowsFolder = /^\/?[a-z]:\/(windows|program files[^/]*|programdata)(\/|$)/;

/** Returns whether a path leads to a folder of the system. The names are separated by "/". */
export function isSystemFolder(path: string): boolean {
  const way = path.toLowerCase();
  return systemFolder.test(way) || windowsFolder.test(way);
}
