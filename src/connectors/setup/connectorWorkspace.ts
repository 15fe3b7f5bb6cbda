import type { WorkspaceParts } from '../../shell/screens/useWorkspace';

/** The parts of the workspace that connecting a service needs. */
export type ConnectorWorkspace = Pick<WorkspaceParts, 'engine' | 'settingsStore'>;
