import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { emitPageEvent } from '../../engine/pageEvents';

/** Opens the window that brings an agent over; without a platform it asks where the agent is. */
export const openMigrationHub = (platform?: ImportPlatform): void =>
  emitPageEvent('tolva:migration-hub', { platform });

/** The archive itself tells whose export it is. */
export const openExport = (file: File | Promise<File>): void =>
  emitPageEvent('tolva:migration-hub', { platform: 'custom_other', file });
