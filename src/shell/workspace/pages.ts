/*
 * Holds a fixed, ordered table of pages, each with an id, an icon and a label to be translated.
 * Its tuple type guarantees a first entry, so a caller can fall back to it without a check.
 */
import {
  Bot,
  Brain,
  FolderOpen,
  type LucideIcon,
  PlugZap,
  RefreshCcwDot,
  Sparkles,
} from 'lucide-react';

export type WorkspaceTab = 'bots' | 'autopilot' | 'connections' | 'memory' | 'files' | 'skills';

interface Page {
  id: WorkspaceTab;
  label: string;
  icon: LucideIcon;
}

export const WORKSPACE_SETTINGS_NAV: readonly [Page, ...Page[]] = [
  { id: 'bots', label: 'Боты и диалоги', icon: Bot },
  { id: 'autopilot', label: 'Автопилот', icon: RefreshCcwDot },
  { id: 'connections', label: 'Подключения', icon: PlugZap },
  { id: 'memory', label: 'mv4.memory_row', icon: Brain },
  { id: 'files', label: 'Файлы', icon: FolderOpen },
  { id: 'skills', label: 'Навыки', icon: Sparkles },
];
