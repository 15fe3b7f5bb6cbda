import type { ConnectorSpec } from '../../../engine/connectors/types';

/** No entry switches itself on, so none says so. */
export type Entry = Omit<ConnectorSpec, 'enabled'>;
