import { chat } from './testChat';
import { claude } from './testClaude';
import { gemini } from './testGemini';
import type { TestProtocol } from './testProtocol';
import { responses } from './testResponses';

/** Returns the protocol of a path, or undefined if models are not called there. */
export function protocolAt(path: string): TestProtocol | undefined {
  if (path.endsWith('/chat/completions')) return chat;
  if (path.endsWith('/responses')) return responses;
  if (path.endsWith('/messages')) return claude;
  return /:(streamG|g)enerateContent/.test(path) ? gemini : undefined;
}
