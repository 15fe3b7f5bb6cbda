import { connectorMessages } from '../catalog/messages';
import { type Outcome, refuse } from './outcome';

export const WRAPPER_FILE = 'tolva-craft-anything-mcp-wrapper.mjs';

const longestPath = 512;
const wrapperForm = /^\/(?:[A-Za-z0-9._-]+\/){1,30}tolva-craft-anything-mcp-wrapper\.mjs$/;
const projectForm =
  /^\/(?:Users|home)\/[A-Za-z0-9._-]+\/\.tolva\/craft-(?:projects|study)\/[A-Za-z0-9._-][A-Za-z0-9._/-]{0,200}$/;

/** Every segment after the leading slash is a name of its own. */
const hasPlainSegments = (path: string) =>
  path
    .slice(1)
    .split('/')
    .every((segment) => !['', '.', '..'].includes(segment));

export function validateWrapperPath(text = ''): Outcome<{ path: string }> {
  const path = text.trim();
  const fits = path.length <= longestPath && wrapperForm.test(path) && hasPlainSegments(path);
  return fits ? { ok: true, path } : refuse(connectorMessages.wrapperPath);
}

export function validateCraftProjectPath(text = ''): Outcome<{ path: string }> {
  const path = text.trim();
  const fits = projectForm.test(path) && hasPlainSegments(path);
  return fits ? { ok: true, path } : refuse(connectorMessages.projectFolder);
}

export const isPosixAbsPath = (text: string): boolean =>
  /^\/[A-Za-z0-9._/-]{1,512}$/.test(text) && hasPlainSegments(text);

export function isWindowsAbsPath(text: string): boolean {
  if (text.length > longestPath || !/^[A-Za-z]:\\/.test(text)) return false;
  return text
    .slice(3)
    .split('\\')
    .every((name) => /^[\w .()+-]+$/.test(name) && name.trim() === name && !/^\.\.?$/.test(name));
}
