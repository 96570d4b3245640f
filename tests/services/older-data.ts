// What older versions of the program have left behind: one record with every value, as their settings file held it, and
// as they wrote it into a backup.

type Values = Record<string, unknown>

export const OLD_KEYS = { openaiKey: 'sk-of-openai', claudeApiKey: 'sk-of-claude', ownKey: 'sk-of-my-own-server' }

/** The oldest first, as their lists were; people saw the newest at the top, below the starred one. */
export const OLD_CHATS = ['Plans', 'Starred', 'Trips', 'Drawings', 'Herons']
export const SHOWN_OLD_CHATS = ['Starred', 'Herons', 'Drawings', 'Trips', 'Plans']

/** Version 7 had all chats in one value, and so had version 5. */
export function createOlderData(version: 5 | 7 | 9): Values {
  const sessions = OLD_CHATS.map((name, index) => ({
    id: `old-${index}`,
    name,
    type: name === 'Drawings' ? 'picture' : 'chat',
    ...(name === 'Starred' && { starred: true }),
    messages: name === 'Drawings' ? drawings : talk(name),
    ...(name === 'Trips' && { settings: { aiProvider: 'claude', claudeModel: 'claude-3-opus', temperature: 0.2 } }),
  }))
  return {
    configVersion: version,
    configs: { uuid: 'an-old-installation' },
    windowState: { mode: 'normal', width: 900, height: 700 },
    settings: {
      aiProvider: 'openai',
      openaiKey: OLD_KEYS.openaiKey,
      apiHost: 'https://api.openai.com',
      model: 'gpt-4o',
      openaiCustomModel: 'gpt-mine',
      claudeApiKey: OLD_KEYS.claudeApiKey,
      customProviders: [
        { name: 'Mine', key: OLD_KEYS.ownKey, host: 'https://models.example', model: 'm1', modelOptions: ['m1', 'm2'] },
      ],
      temperature: 0.7,
      fontSize: 16,
      language: 'en',
      languageInited: true,
      theme: 1,
    },
    myCopilots: [{ id: 'cook', name: 'Cook', prompt: 'You cook.' }],
    ...(version === 9
      ? {
          'chat-sessions-list': sessions.map(({ id, name, type, starred }) => ({ id, name, type, starred })),
          ...Object.fromEntries(sessions.map(session => [`session:${session.id}`, session])),
        }
      : { 'chat-sessions': sessions }),
  }
}

const talk = (name: string) => [
  { id: `${name}-1`, role: 'user', content: `What about ${name}?` },
  { id: `${name}-2`, role: 'assistant', content: `All about ${name}.`, timestamp: 1_700_000_000_000 },
]

const drawings = [
  { id: 'd1', role: 'user', content: 'A heron' },
  {
    id: 'd2',
    role: 'assistant',
    content: '',
    pictures: [{ storageKey: 'picture:heron' }],
    timestamp: 1_700_000_000_000,
  },
]
