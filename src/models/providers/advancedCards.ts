import type { ComponentType } from 'react';
import { HelperJobsCard } from '../helpers/HelperJobsCard';
import { HelperModelsCard } from '../helpers/HelperModelsCard';
import { ImageExtrasCard } from '../media/ImageExtrasCard';
import { ImageModelCard } from '../media/ImageModelCard';
import { VideoGenerationCard } from '../media/VideoGenerationCard';
import { VoiceExtrasCard } from '../voice/VoiceExtrasCard';
import { VoiceSettingsCard } from '../voice/VoiceSettingsCard';
import { CloudComputerKeyCard } from './servers/CloudComputerKeyCard';
import { CustomServersList } from './servers/CustomServersList';
import { OpenCodeGoKeysCard } from './servers/OpenCodeGoKeysCard';

/**
 * The part of the page for AI models that is shown. "all" is the whole page; the others are
 * separate entries in the settings.
 */
export type AiView = 'all' | 'voice' | 'helpers' | 'servers';

/**
 * The cards below the providers, in this order. A card hides itself if the engine does not
 * support it.
 */
export const advancedCards: { id: string; Card: ComponentType; views: AiView[] }[] = [
  { id: 'voice', Card: VoiceSettingsCard, views: ['voice'] },
  { id: 'helperModels', Card: HelperModelsCard, views: ['helpers'] },
  { id: 'imageModel', Card: ImageModelCard, views: ['helpers'] },
  { id: 'openCodeKeys', Card: OpenCodeGoKeysCard, views: [] },
  { id: 'servers', Card: CustomServersList, views: ['servers'] },
  { id: 'cloudComputer', Card: CloudComputerKeyCard, views: ['servers'] },
  { id: 'voiceExtras', Card: VoiceExtrasCard, views: ['voice'] },
  { id: 'helperJobs', Card: HelperJobsCard, views: ['helpers'] },
  { id: 'imageExtras', Card: ImageExtrasCard, views: ['helpers'] },
  { id: 'video', Card: VideoGenerationCard, views: ['helpers'] },
];
