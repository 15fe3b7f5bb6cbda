import gitlab from './gitlab-readonly.json?raw';
import openMeteo from './open-meteo-weather.json?raw';
import pipedrive from './pipedrive-readonly.json?raw';
import todoist from './todoist-readonly.json?raw';
import typeform from './typeform-readonly.json?raw';

/**
 * The exact text of each manifest with its SHA-256 hash. The text must not change by a single
 * byte.
 */
export const MINT_MANIFEST_TEXTS = {
  'pipedrive-readonly': {
    text: pipedrive,
    sha256: '485fcb94cfe744e9d796811ee4b9d8a1cf17a961f710db4909d863b1898ffb2b',
  },
  'typeform-readonly': {
    text: typeform,
    sha256: 'e571dcbd7baff47bfaf688606ea496105c168e11b40d04a7c233bf94e6e84488',
  },
  'open-meteo-weather': {
    text: openMeteo,
    sha256: '647b0d6cc8968f971154205865bf2d165225378cd319db86064f9c07a59c7972',
  },
  'gitlab-readonly': {
    text: gitlab,
    sha256: '4b2ad8ec8b7452cdab1ee1ca433111e4da14e7da32fa805171fd3fa1d846b6e9',
  },
  'todoist-readonly': {
    text: todoist,
    sha256: '926d9668adc01133aeb76984c72dfe250623df0ee145f48140f22334a6d9c7be',
  },
} as const;
