import type { ComponentType } from 'react';
import { CloudComputerKeyCard } from './servers/CloudComputerKeyCard';
import { CustomServersList } from './servers/CustomServersList';
import { OpenCodeGoKeysCard } from './servers/OpenCodeGoKeysCard';

/** The whole page, or the part of it that has an entry of its own in the settings. */
export type AiView = 'all' | 'voice' | 'helpers' | 'servers';

/** The cards below the providers, in their order. Each shows itself only where the engine has it. */
export const advancedCards: { id: string; Card: ComponentType; views: AiView[] }[] = [
  { id: 'openCodeKeys', Card: OpenCodeGoKeysCard, views: [] },
  { id: 'servers', Card: CustomServersList, views: ['servers'] },
  { id: 'cloudComputer', Card: CloudComputerKeyCard, views: ['servers'] },
];
