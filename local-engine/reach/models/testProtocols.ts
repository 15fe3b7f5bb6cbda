import { chat } from './testChat';
import { claude } from './testClaude';
import { gemini } from './testGemini';
import { responses } from './testResponses';
import type { TestProtocol } from './testWire';

/** The protocol in which an address is asked, if it is one for asking. */
export function protocolAt(path: string): TestProtocol | undefined {
  if (path.endsWith('/chat/completions')) return chat;
  if (path.endsWith('/responses')) return responses;
  if (path.endsWith('/messages')) return claude;
  return /:(streamG|g)enerateContent/.test(path) ? gemini : undefined;
}
