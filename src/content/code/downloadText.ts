import { saveBlob } from '../saveFile';

/** Saves a text as a file of the given name. */
export const downloadText = (name: string, text: string, type = 'text/plain;charset=utf-8') =>
  saveBlob(new Blob([text], { type }), name);
