import type { ConnectorSpec } from '../../engine/connectors/types';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { isSignedInServer } from '../setup/readTest';
import type { ConnectorCardState } from './cardState';

interface Surroundings {
  server: McpServer | undefined;
  isCloud: boolean;
  /** Where the desktop app has told the engine of its program. */
  craftWrapperPath: string | undefined;
}

export interface CardFacts {
  isOn: boolean;
  isConnected: boolean;
  /** It was read, or signed in to: the user may switch it on. */
  canEnable: boolean;
  /** What the user would do next. */
  nextStep: 'configure' | 'enable' | null;
  /** Only the desktop app can connect it. */
  needsDesktop: boolean;
  actions: 'template' | 'download' | 'confirm' | 'usual';
}

export function describeCard(
  { authMode }: ConnectorSpec,
  { status, craftReady, oauthConfirm665 }: ConnectorCardState,
  { server, isCloud, craftWrapperPath }: Surroundings,
): CardFacts {
  const isOn = server?.enabled ?? false;
  const isSignedIn = isSignedInServer(server);
  const canEnable = status === 'verified' || isSignedIn;
  const isTemplate = authMode === 'mint_stdio';
  const isOutOfReach = authMode === 'local_stdio' && !craftReady && !craftWrapperPath;
  const needsDesktop = isCloud && (isTemplate || isOutOfReach);
  const usualActions = oauthConfirm665 !== null && !isOn ? 'confirm' : 'usual';
  return {
    isOn,
    isConnected: isOn || isSignedIn,
    canEnable,
    nextStep: isOn ? null : canEnable ? 'enable' : 'configure',
    needsDesktop,
    actions: needsDesktop ? (isTemplate ? 'template' : 'download') : usualActions,
  };
}
