import type { Message } from '../../engine/records/types';
import { byteLength } from '../sandbox/measures';

/** In bytes. */
const LARGEST_DATA = 524_288;

export type ToolData = { data: unknown } | { error: 'empty' | 'too-large' | 'not-json' };

/** What the user typed or pasted as the new data of a tool. */
export function parseToolData(text: string): ToolData {
  if (text.trim() === '') return { error: 'empty' };
  if (byteLength(text) > LARGEST_DATA) return { error: 'too-large' };
  try {
    return { data: JSON.parse(text) };
  } catch {
    return { error: 'not-json' };
  }
}

/** The newest usable block of data that the bot wrote in a thread. */
export function lastJsonBlock(messages: readonly Message[]): string | null {
  for (const { role, text } of [...messages].reverse()) {
    if (role === 'user' || !text) continue;
    const blocks = [...text.matchAll(/```json[^\S\n]*\n([\s\S]*?)\n```/g)];
    for (const [, content = ''] of blocks.reverse()) {
      const block = content.trim();
      if ('data' in parseToolData(block)) return block;
    }
  }
  return null;
}
