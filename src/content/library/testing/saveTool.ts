/*
 * Saves small HTML tools for the tests, which pass only a state key and the fields that matter to
 * them.
 */
import { type SavedTool, saveToLibrary, type ToolDraft } from '../saveToLibrary';

export const createDraft = (stateKey: string, changes: Partial<ToolDraft> = {}): ToolDraft => ({
  title: 'Trip',
  html: '<p>Oslo</p>',
  version: 1,
  kind: 'html',
  stateKey,
  ...changes,
});

export const saveTool = (stateKey: string, changes?: Partial<ToolDraft>) =>
  saveToLibrary(createDraft(stateKey, changes)) as SavedTool;
