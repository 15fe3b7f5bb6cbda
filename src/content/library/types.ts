import type { ArtifactKind } from '../canvas/artifacts';

export type ToolCategory = 'travel' | 'dining' | 'finance' | 'charts' | 'other';

/** An app that the user has saved in the library. */
export interface CanvasTool {
  id: string;
  title: string;
  category: ToolCategory;
  /** The source code of the artifact, also for kinds other than HTML. */
  html: string;
  version: number;
  kind: ArtifactKind;
  /** The app's state key without the account. */
  stateKey: string;
  createdAt: number;
  updatedAt: number;
  archived: boolean;
  archivedAt?: number;
  source?: 'canvas' | 'template';
  /** The JSON data with which the tool was last opened. */
  lastData?: string;
}

export type ToolDraft = Pick<
  CanvasTool,
  'title' | 'html' | 'version' | 'kind' | 'stateKey' | 'source'
> & { category?: ToolCategory };
