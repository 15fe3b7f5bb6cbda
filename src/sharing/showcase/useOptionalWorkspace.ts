import { useContext } from 'react';
import { type Workspace, WorkspaceContext } from '../../shell/screens/useWorkspace';

/** Returns null on the public page, which has no signed-in user. */
export const useOptionalWorkspace = (): Workspace | null => useContext(WorkspaceContext);
