/** An export of Grok Bot with complete, incomplete and unnamed bots. */
export const grokBotExport = {
  format: 'grok-bot-export',
  version: 1,
  bots: [
    {
      name: 'Ada',
      instructions: 'Be exact.',
      memories: ['Likes tea', { text: 'Has a cat' }],
      skills: [{ name: 'Mail', body: '---\nname: x\n---\nWrite mails.' }, 'Empty'],
      routines: [
        { name: 'Morning', prompt: 'Say hello', cron: '0 9 * * *', tz: 'Europe/Berlin' },
        { name: 'On mail', prompt: 'Answer', trigger: 'event' },
      ],
      apps: [{ name: 'Notes', url: 'https://notes.example/sse?api_key=1&v=2' }],
    },
    { name: 'Ада', apps: ['Mail'], handover: ['Call Tom'] },
    { title: 'nobody' },
  ],
};
