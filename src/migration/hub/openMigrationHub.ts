import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { emitPageEvent } from '../../engine/pageEvents';

/** Opens the migration hub. Without a platform it starts with the platform selection. */
export const openMigrationHub = (platform?: ImportPlatform): void =>
  emitPageEvent('tolva:migration-hub', { platform });

/** Opens the migration hub with an export. Its platform is detected from the archive. */
export const openExport = (file: File | Promise<File>): void =>
  emitPageEvent('tolva:migration-hub', { platform: 'custom_other', file });
