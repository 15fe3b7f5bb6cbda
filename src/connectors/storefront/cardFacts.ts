import type { ConnectorSpec } from '../../engine/connectors/types';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { isSignedInServer } from '../setup/readTest';
import type { ConnectorCardState } from './cardState';

interface CardEnvironment {
  server: McpServer | undefined;
  isCloud: boolean;
  /**
   * The path of the program that starts Craft Anything. Undefined if the desktop app has not
   * reported it to the engine.
   */
  craftWrapperPath: string | undefined;
}

export interface CardFacts {
  isOn: boolean;
  isConnected: boolean;
  /** The service can be enabled after a successful read test or sign-in. */
  canEnable: boolean;
  /** The next step, which the card highlights. */
  nextStep: 'configure' | 'enable' | null;
  /** True if the service can only be connected in the desktop app. */
  needsDesktop: boolean;
  actions: 'template' | 'download' | 'confirm' | 'usual';
}

export function describeCard(
  { authMode }: ConnectorSpec,
  { status, craftReady, oauthConfirm665 }: ConnectorCardState,
  { server, isCloud, craftWrapperPath }: CardEnvironment,
): CardFacts {
  const isOn = server?.enabled ?? false;
  const isSignedIn = isSignedInServer(server);
  const canEnable = status === 'verified' || isSignedIn;
  const isTemplate = authMode === 'mint_stdio';
  const isProgramMissing = authMode === 'local_stdio' && !craftReady && !craftWrapperPath;
  const needsDesktop = isCloud && (isTemplate || isProgramMissing);
  const regularActions = oauthConfirm665 !== null && !isOn ? 'confirm' : 'usual';
  return {
    isOn,
    isConnected: isOn || isSignedIn,
    canEnable,
    nextStep: isOn ? null : canEnable ? 'enable' : 'configure',
    needsDesktop,
    actions: needsDesktop ? (isTemplate ? 'template' : 'download') : regularActions,
  };
}
