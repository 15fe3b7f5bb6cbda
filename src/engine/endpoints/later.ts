import { signInEndpoints } from '../signIn';
import { accountEndpoints } from './account';
import { contentEndpoints } from './content';
import { conversationEndpoints } from './conversation';
import { providerEndpoints } from './providers';

/** What the first conversation does not need; `EngineClient` loads it with the first such call. */
export const laterEndpoints = {
  ...signInEndpoints,
  ...conversationEndpoints,
  ...providerEndpoints,
  ...accountEndpoints,
  ...contentEndpoints,
};
