import type { WorkspaceParts } from '../../shell/screens/useWorkspace';

/** What servers are registered, signed in and switched with. */
export type ConnectorWorkspace = Pick<WorkspaceParts, 'engine' | 'settingsStore'>;
