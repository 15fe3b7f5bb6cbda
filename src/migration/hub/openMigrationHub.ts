import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { emitPageEvent } from '../../engine/pageEvents';

/**
 * Opens the window that imports agents from other assistants. Without a platform, it first asks
 * for one.
 */
export const openMigrationHub = (platform?: ImportPlatform): void =>
  emitPageEvent('tolva:migration-hub', { platform });

/**
 * Opens the import window with an export. The content of the export shows which assistant it
 * comes from.
 */
export const openExport = (file: File | Promise<File>): void =>
  emitPageEvent('tolva:migration-hub', { platform: 'custom_other', file });
