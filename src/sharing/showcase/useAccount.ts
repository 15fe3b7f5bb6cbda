import { useContext } from 'react';
import { type Workspace, WorkspaceContext } from '../../shell/screens/useWorkspace';

/** The workspace of whoever is signed in; null for a visitor of the public page. */
export const useAccount = (): Workspace | null => useContext(WorkspaceContext);
