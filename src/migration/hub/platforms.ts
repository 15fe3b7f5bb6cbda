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

export const zipTypes = '.zip,application/zip,application/x-zip-compressed';
export const textTypes = '.json,.md,.txt,application/json,text/plain,text/markdown';

export interface MigrationPlatform {
  id: ImportPlatform;
  title: string;
  subtitle: string;
  badge?: string;
  /** Shown larger than the other platforms. */
  isFeatured?: true;
  Icon: LucideIcon;
  /** The file types that the file picker offers. Dropped files may have any type. */
  accept: string;
  dropTitle: string;
  dropHint: string;
  /**
   * The texts around a prompt that the user copies to the other assistant. The assistant answers
   * with a description of its agent.
   */
  prompt?: { copy: string; hint: string; note?: string };
  acceptsText: boolean;
}

/** The supported platforms, in display order. */
export const MIGRATION_PLATFORMS: readonly MigrationPlatform[] = [
  {
    // This platform needs no exported file, because the engine finds the bots on its own
    // computer.
    id: 'openkova_local',
    title: 'mig.p_kova',
    subtitle: 'mig.p_kova_sub',
    badge: 'mig.badge_kova',
    isFeatured: true,
    Icon: HardDriveDownload,
    accept: '',
    dropTitle: '',
    dropHint: '',
    acceptsText: false,
  },
  {
    id: 'grok_bot',
    title: 'mig.p_grok',
    subtitle: 'mig.p_grok_sub',
    badge: 'mig.badge_sync',
    Icon: Bot,
    accept: `${textTypes},${zipTypes}`,
    dropTitle: 'mig.drop',
    dropHint: 'mig.drop_hint_grok_zip',
    acceptsText: true,
  },
  {
    id: 'claude_duet',
    title: 'mig.p_claude',
    subtitle: 'mig.p_claude_sub',
    badge: 'mig.badge_fast',
    Icon: Feather,
    accept: zipTypes,
    dropTitle: 'mig.drop_zip',
    dropHint: 'mig.drop_hint_claude',
    acceptsText: false,
  },
  {
    id: 'chatgpt_dots',
    title: 'mig.p_chatgpt',
    subtitle: 'mig.p_chatgpt_sub_zip',
    badge: 'mig.badge_zip',
    Icon: MessagesSquare,
    accept: `${zipTypes},${textTypes}`,
    dropTitle: 'mig.w2_drop_zip_any',
    dropHint: 'mig.drop_hint_chatgpt_zip',
    prompt: {
      copy: 'mig.copy_prompt',
      hint: 'mig.prompt_hint_chatgpt',
      note: 'mig.w2_chatgpt_both',
    },
    acceptsText: true,
  },
  {
    id: 'muse_spark',
    title: 'mig.p_muse',
    subtitle: 'mig.p_muse_sub_zip',
    badge: 'mig.badge_zip',
    Icon: Sparkles,
    accept: `${zipTypes},${textTypes}`,
    dropTitle: 'mig.w2_drop_zip_any',
    dropHint: 'mig.drop_hint_muse_zip',
    prompt: { copy: 'mig.copy_phrase', hint: 'mig.prompt_hint_muse' },
    acceptsText: true,
  },
  {
    id: 'custom_other',
    title: 'mig.p_other',
    subtitle: 'mig.p_other_sub',
    Icon: FileUp,
    accept: `${textTypes},${zipTypes}`,
    dropTitle: 'mig.drop',
    dropHint: 'mig.drop_hint_other',
    acceptsText: true,
  },
];

export const findPlatform = (id: unknown): MigrationPlatform | undefined =>
  MIGRATION_PLATFORMS.find((platform) => platform.id === id);
