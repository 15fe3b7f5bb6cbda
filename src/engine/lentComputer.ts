// What may be lent of a computer. The client builds its requests with these limits, and the engine
// applies them to every request.

export const MAX_LENT_FOLDERS = 10;
export const MAX_LENT_APPS = 12;

/** Guests never get access to these. */
export const ALWAYS_CLOSED = ['passwords', 'keys', 'file_delete'];

/** The names with a dot that people work on in a project. */
const openDotNames = new RegExp(
  `^\\.(${[
    '[a-z]*ignore|gitattributes|gitkeep|github|gitlab-ci\\.ya?ml|editorconfig',
    'env(\\.[a-z]+)?\\.(example|sample|template)|nvmrc|(node|python|ruby)-version',
    'storybook|well-known',
    // The settings of linters
    '([a-z-]+lint(-cli2)?|prettier|jshint|htmlhint|flake8|isort|mypy|ruff|rubocop|golangci|shellcheck|coverage)(rc)?(\\.[a-z\\d]+)?',
    'clang-(format|tidy)',
  ].join('|')})$`,
);

const isClosedName = (name: string): boolean =>
  (/^\.+[^.]/.test(name) && !openDotNames.test(name)) || /\.git$|^appdata$/.test(name);

/** `~/Library` is closed too, except for the folders of iCloud and other clouds in it. */
const programFolder =
  /^(~\/(snap|library(?!\/(mobile documents|cloudstorage)(\/|$)))|\/proc)(\/|$)/;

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
