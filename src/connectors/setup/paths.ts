/*
 * Validates two absolute paths, one for the wrapper script and one for a project folder, and
 * returns either the trimmed path or a message.
 */
import { hasNoDotSegments, MAX_PATH_LENGTH } from '../../engine/connectors/absolutePaths';
import { connectorMessages } from '../catalog/messages';
import { type Outcome, refuse } from './outcome';

export const WRAPPER_FILE = 'tolva-craft-anything-mcp-wrapper.mjs';

const wrapperForm = /^\/(?:[A-Za-z0-9._-]+\/){1,30}tolva-craft-anything-mcp-wrapper\.mjs$/;
const projectForm =
  /^\/(?:Users|home)\/[A-Za-z0-9._-]+\/\.tolva\/craft-(?:projects|study)\/[A-Za-z0-9._-][A-Za-z0-9._/-]{0,200}$/;

export function validateWrapperPath(text = ''): Outcome<{ path: string }> {
  const path = text.trim();
  // The pattern allows dots inside a segment, so `/opt/../tolva-craft-anything-mcp-wrapper.mjs`
  // would match it. Hence the separate check for dot segments.
  const fits = path.length <= MAX_PATH_LENGTH && wrapperForm.test(path) && hasNoDotSegments(path);
  return fits ? { ok: true, path } : refuse(connectorMessages.wrapperPath);
}

export function validateCraftProjectPath(text = ''): Outcome<{ path: string }> {
  const path = text.trim();
  const fits = projectForm.test(path) && hasNoDotSegments(path);
  return fits ? { ok: true, path } : refuse(connectorMessages.projectFolder);
}
