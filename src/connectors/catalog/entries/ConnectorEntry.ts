import type { ConnectorSpec } from '../../../engine/connectors/types';

/** Entries have no `enabled` field, because every service is off by default. */
export type ConnectorEntry = Omit<ConnectorSpec, 'enabled'>;
