/*
 * Describes a single tool that runs as a local process instead of a remote server, so it has a
 * local block with a launch command and no url. The licence links share one base path, and the
 * install link is derived from an imported page address.
 */
import { craftAnythingPage } from '../addresses';
import type { ConnectorEntry } from './ConnectorEntry';

/**
 * Has no trailing slash because each link adds its own, as in
 * /third_party/craft-anything/NOTICE.txt.
 */
const licencesPath = '/third_party/craft-anything';

/**
 * The bracketed args are still literal placeholders here. A falsy craftAnythingPage passes through
 * as installDocsUrl, so no broken link is built; otherwise the page must end in a slash, since
 * 'releases' is appended directly.
 */
export const craftAnything: ConnectorEntry = {
  id: 'craft-anything-mcp',
  name: 'Craft Anything (Clean Room)',
  subtitle: 'изучить и проверить UI/API',
  group: 'dcr_bonus',
  release: 'local658',
  category: 'Инструменты разработчика · локально',
  icon: 'Wrench',
  authMode: 'local_stdio',
  local: {
    command: 'node',
    args: ['<wrapperPath>', '--project', '<boundAbsProjectPath>'],
    wrapper: 'craft_anything_v1',
    availability: 'desktop_macos',
    installDocsUrl: craftAnythingPage && `${craftAnythingPage}releases`,
    license: 'MIT / Apache-2.0',
    licenseHref: `${licencesPath}/NOTICE.txt`,
    licenseFiles: [
      { label: 'MIT', href: `${licencesPath}/LICENSE-MIT.txt` },
      { label: 'Apache-2.0', href: `${licencesPath}/LICENSE-APACHE.txt` },
    ],
  },
  notice:
    'Работает локально на вашем компьютере: изучает сайты и приложения и сверяет вашу версию с оригиналом. Режим Clean Room — внутренности чужих продуктов не читаются. Бесплатно, ключи не нужны.',
  en: {
    subtitle: 'study and check UI/API',
    category: 'Developer tools · local',
    notice:
      'Runs locally on your computer: studies websites and apps and checks your version against the original. Clean room mode — nothing inside other products is read. Free, no keys needed.',
  },
};
