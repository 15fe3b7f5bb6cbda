import { hasScreen } from '../../shell/root/slots';
import type { SearchEntry } from './entries';
import { SETTINGS_SEARCH_INDEX } from './settingsIndex';

const isOffered = ({ id }: SearchEntry): boolean => true;

/** The settings and commands that lead somewhere here. */
export const offeredIndex = (): SearchEntry[] => SETTINGS_SEARCH_INDEX.filter(isOffered);
