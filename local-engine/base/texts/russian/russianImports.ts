/** Russian descriptions for the main agent of an imported assistant. */
export const russianImports: Record<string, string> = {
  'Your ChatGPT, brought over with its full chat history.':
    'Твой ChatGPT, перенесённый вместе со всей историей чатов.',
  'Your Claude chats and memory, brought over to Tolva.':
    'Твои чаты и память из Claude, перенесённые в Tolva.',
  'Your Grok, brought over with its full chat history.':
    'Твой Grok, перенесённый вместе со всей историей чатов.',
  'Chats from Muse that had no agent named in the export.':
    'Чаты из Muse, для которых в экспорте не указан агент.',
};
