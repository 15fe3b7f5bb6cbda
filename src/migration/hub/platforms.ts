import {
  Bot,
  Feather,
  FileUp,
  HardDriveDownload,
  type LucideIcon,
  MessagesSquare,
  Sparkles,
} from 'lucide-react';
import type { ImportPlatform } from '../../engine/migration/migrationDocument';

const zip = '.zip,application/zip,application/x-zip-compressed';
const texts = '.json,.md,.txt,application/json,text/plain,text/markdown';

export interface MigrationPlatform {
  id: ImportPlatform;
  title: string;
  subtitle: string;
  badge?: string;
  /** Stands out among the others. */
  isHero?: true;
  Icon: LucideIcon;
  /** What the system's file picker offers. A dropped file is read whatever it is. */
  accept: string;
  dropTitle: string;
  dropHint: string;
  /** What the user asks the other assistant, which then describes itself. */
  prompt?: { copy: string; hint: string; note?: string };
  takesText: boolean;
}

/** Where an agent can come from, in the order of the picker. */
export const MIGRATION_PLATFORMS: readonly MigrationPlatform[] = [
  {
    // It needs no file: the engine finds its bots on this computer.
    id: 'openkova_local',
    title: 'mig.p_kova',
    subtitle: 'mig.p_kova_sub',
    badge: 'mig.badge_kova',
    isHero: true,
    Icon: HardDriveDownload,
    accept: '',
    dropTitle: '',
    dropHint: '',
    takesText: false,
  },
  {
    id: 'grok_bot',
    title: 'mig.p_grok',
    subtitle: 'mig.p_grok_sub',
    badge: 'mig.badge_sync',
    Icon: Bot,
    accept: `${texts},${zip}`,
    dropTitle: 'mig.drop',
    dropHint: 'mig.drop_hint_grok_zip',
    takesText: true,
  },
  {
    id: 'claude_duet',
    title: 'mig.p_claude',
    subtitle: 'mig.p_claude_sub',
    badge: 'mig.badge_fast',
    Icon: Feather,
    accept: zip,
    dropTitle: 'mig.drop_zip',
    dropHint: 'mig.drop_hint_claude',
    takesText: false,
  },
  {
    id: 'chatgpt_dots',
    title: 'mig.p_chatgpt',
    subtitle: 'mig.p_chatgpt_sub_zip',
    badge: 'mig.badge_zip',
    Icon: MessagesSquare,
    accept: `${zip},${texts}`,
    dropTitle: 'mig.w2_drop_zip_any',
    dropHint: 'mig.drop_hint_chatgpt_zip',
    prompt: {
      copy: 'mig.copy_prompt',
      hint: 'mig.prompt_hint_chatgpt',
      note: 'mig.w2_chatgpt_both',
    },
    takesText: true,
  },
  {
    id: 'muse_spark',
    title: 'mig.p_muse',
    subtitle: 'mig.p_muse_sub_zip',
    badge: 'mig.badge_zip',
    Icon: Sparkles,
    accept: `${zip},${texts}`,
    dropTitle: 'mig.w2_drop_zip_any',
    dropHint: 'mig.drop_hint_muse_zip',
    prompt: { copy: 'mig.copy_phrase', hint: 'mig.prompt_hint_muse' },
    takesText: true,
  },
  {
    id: 'custom_other',
    title: 'mig.p_other',
    subtitle: 'mig.p_other_sub',
    Icon: FileUp,
    accept: `${texts},${zip}`,
    dropTitle: 'mig.drop',
    dropHint: 'mig.drop_hint_other',
    takesText: true,
  },
];

export const findPlatform = (id: unknown): MigrationPlatform | undefined =>
  MIGRATION_PLATFORMS.find((platform) => platform.id === id);
