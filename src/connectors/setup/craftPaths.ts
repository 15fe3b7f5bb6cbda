/*
 * Checks two kinds of path typed by the user, the wrapper script and a craft project folder. Both
 * functions trim the text, match it against a pattern and then reject dot segments. The result is
 * the trimmed path or an error message.
 */
import { hasNoDotSegments, MAX_PATH_LENGTH } from '../../engine/connectors/absolutePaths';
import { connectorMessages } from '../catalog/messages';
import { fail, type ValidationResult } from './validationResult';

export const WRAPPER_FILE = 'tolva-craft-anything-mcp-wrapper.mjs';

/**
 * Between one and thirty folders must come before the file name, so the file directly under the
 * root fails.
 */
const wrapperPattern = /^\/(?:[A-Za-z0-9._-]+\/){1,30}tolva-craft-anything-mcp-wrapper\.mjs$/;
/**
 * The character classes allow dots, so a ".." segment can match here. The separate dot segment
 * check is what rejects it.
 */
const projectPattern =
  /^\/(?:Users|home)\/[A-Za-z0-9._-]+\/\.tolva\/craft-(?:projects|study)\/[A-Za-z0-9._-][A-Za-z0-9._/-]{0,200}$/;

export function validateWrapperPath(text = ''): ValidationResult<{ path: string }> {
  const path = text.trim();
  const isValid =
    path.length <= MAX_PATH_LENGTH && wrapperPattern.test(path) && hasNoDotSegments(path);
  return isValid ? { ok: true, path } : fail(connectorMessages.wrapperPath);
}

export function validateCraftProjectPath(text = ''): ValidationResult<{ path: string }> {
  const path = text.trim();
  const isValid = projectPattern.test(path) && hasNoDotSegments(path);
  return isValid ? { ok: true, path } : fail(connectorMessages.projectFolder);
}
