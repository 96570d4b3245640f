import { cutText } from '../../../shared/cut-text'
import { createMessage, type Message } from '../../../shared/session/message'
import { getMessageText } from './message-text'

const MOST_MESSAGES = 5
const MOST_OF_MESSAGE = 100

/** Asks a model for a short name of the conversation, by the beginnings of its first messages. */
export function nameConversation(messages: readonly Message[], languageName: string): Message[] {
  const beginnings = messages.slice(0, MOST_MESSAGES).map(getBeginning)
  const prompt = `Based on the chat history, give this conversation a name.
Keep it short - 10 words max, no quotes.
Use ${languageName}.
Just provide the name, nothing else.

Here's the conversation:

\`\`\`
${beginnings.join('\n\n---------\n\n')}
\`\`\`

Name this conversation in 10 words or less.
Use ${languageName}.
Only give the name, nothing else.

The name is:`
  return [{ ...createMessage('user', prompt), id: '1' }]
}

/** Some questions are nothing but a file. */
function getBeginning(message: Message): string {
  const { files = [], links = [] } = message
  const attachments = [...files.map(({ name }) => name), ...links.map(({ title }) => title)]
  return cutText([getMessageText(message), ...attachments].filter(Boolean).join('\n'), MOST_OF_MESSAGE)
}
