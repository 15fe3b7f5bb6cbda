import type { ConnectorSpec } from '../types';

/** No entry switches itself on, so none says so. */
export type Entry = Omit<ConnectorSpec, 'enabled'>;
