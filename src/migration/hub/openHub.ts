import type { ImportPlatform } from '../../engine/migration/document';
import { tell } from '../../engine/pageEvents';

/** Opens the window that brings an agent over; without a platform it asks where the agent is. */
export const openMigrationHub = (platform?: ImportPlatform): void =>
  tell('tolva:migration-hub', { platform });

/** The archive itself tells whose export it is. */
export const openExport = (file: File | Promise<File>): void =>
  tell('tolva:migration-hub', { platform: 'custom_other', file });
