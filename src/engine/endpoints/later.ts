import { accountEndpoints } from './account';
import { contentEndpoints } from './content';
import { providerEndpoints } from './providers';

/** What the first conversation does not need; `EngineClient` loads it with the first such call. */
export const laterEndpoints = { ...providerEndpoints, ...accountEndpoints, ...contentEndpoints };
