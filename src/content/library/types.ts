import type { ArtifactKind } from '../canvas/artifacts';

export type ToolCategory = 'travel' | 'dining' | 'finance' | 'charts' | 'other';

/** An app of the canvas that the user keeps. */
export interface CanvasTool {
  id: string;
  title: string;
  category: ToolCategory;
  /** The source as the canvas holds it, whatever its kind. */
  html: string;
  version: number;
  kind: ArtifactKind;
  /** The app's key, without the account. */
  stateKey: string;
  createdAt: number;
  updatedAt: number;
  archived: boolean;
  archivedAt?: number;
  source?: 'canvas' | 'template';
  /** The data with which it was opened last, as JSON. */
  lastData?: string;
}

export type ToolDraft = Pick<
  CanvasTool,
  'title' | 'html' | 'version' | 'kind' | 'stateKey' | 'source'
> & { category?: ToolCategory };
