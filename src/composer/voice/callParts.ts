import type { ComponentType } from 'react';
import type { CallMode } from './callMode';
import type { CallStatusProps, StartRelayCall, TurnsCallBarProps } from './callTypes';

interface CallParts {
  /** Loads what speaks with voice agents: `relay/`. */
  loadRelay: (() => Promise<{ startRelayCall: StartRelayCall }>) | null;
  /** A call phrase by phrase: `turns/`. */
  TurnsCallBar: ComponentType<TurnsCallBarProps> | null;
  CallModeSwitch: ComponentType<{ mode: CallMode; onChange: (mode: CallMode) => void }> | null;
  /** Sends what was said to the chat: `turns/`. */
  LiveCallStatusLine: ComponentType<CallStatusProps> | null;
}

/**
 * The one place where further ways to call join: an import (`lazyNamed` for components) replaces the
 * `null`, and the controls that lead there appear by themselves.
 */
export const callParts: CallParts = {
  loadRelay: () => import('./relay/startRelayCall'),
  TurnsCallBar: null,
  CallModeSwitch: null,
  LiveCallStatusLine: null,
};
