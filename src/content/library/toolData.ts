import { byteLength } from '../../engine/byteLength';
import type { Message } from '../../engine/records/types';

const MAX_DATA_BYTES = 524_288;

export type ToolData = { data: unknown } | { error: 'empty' | 'too-large' | 'not-json' };

/** Parses and validates the JSON that the user has entered as new data for a tool. */
export function parseToolData(text: string): ToolData {
  if (text.trim() === '') return { error: 'empty' };
  if (byteLength(text) > MAX_DATA_BYTES) return { error: 'too-large' };
  try {
    return { data: JSON.parse(text) };
  } catch {
    return { error: 'not-json' };
  }
}

/** Returns the latest valid JSON block in the bot's messages. */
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
