// What a message gives to the clipboard and to the input box.
import type { Message } from '../../../../../shared/session/message'
import { isVisibleTextPart } from '../../../../core/session/message-text'

/** The texts that people see, and a mark for each picture. */
export function getCopiedText({ contentParts }: Pick<Message, 'contentParts'>): string {
  return contentParts
    .flatMap(part => {
      if (isVisibleTextPart(part)) return part.text
      return part.type === 'image' ? '[image]' : []
    })
    .join('\n')
}

/** Every line marked as a quotation, and below them a line that keeps the answer apart. */
export function getQuote(message: Pick<Message, 'contentParts'>): string {
  return `${getCopiedText(message).replace(/^|\r?\n/g, '$&> ')}\n\n-------------------\n\n`
}
