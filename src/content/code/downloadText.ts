/*
 * Wraps text in a blob and passes it to `saveBlob` under the given name.
 */
import { saveBlob } from '../saveFile';

export const downloadText = (name: string, text: string, type = 'text/plain;charset=utf-8') =>
  saveBlob(new Blob([text], { type }), name);
