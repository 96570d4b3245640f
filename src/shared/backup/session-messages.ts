// All messages that are stored with a chat, whether or not people can still get to them.
import { mapValues, omit } from 'es-toolkit'
import { isRecord } from '../records'
import { resetRagState } from '../session/long-file-state'
import type { Message } from '../session/message'
import type { Session } from '../session/session'

export function isBackupSession(value: unknown): value is Session {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    value.id !== '' &&
    typeof value.name === 'string' &&
    Array.isArray(value.messages)
  )
}

export function visitSessionMessages(session: Session, visit: (message: Message) => void): void {
  const threads = session.threads ?? []
  const branches = Object.values(session.messageForksHash ?? {}).flatMap(fork => fork.lists)
  for (const { messages } of [session, ...threads, ...branches]) for (const message of messages) visit(message)
}

export function changeSessionMessages(session: Session, change: (message: Message) => Message): Session {
  const changeAll = <Host extends { messages: Message[] }>(host: Host): Host => ({
    ...host,
    messages: host.messages.map(message => change(message)),
  })
  const { threads, messageForksHash: forks } = session
  return {
    ...changeAll(session),
    ...(threads && { threads: threads.map(changeAll) }),
    ...(forks && { messageForksHash: mapValues(forks, fork => ({ ...fork, lists: fork.lists.map(changeAll) })) }),
  }
}

/** Without what only holds on this machine: where attached files stand, and the indexes of long ones. */
export function prepareSessionForBackup(session: Session): Session {
  return changeSessionMessages(session, message => {
    if (!message.files?.length) return message
    return { ...message, files: message.files.map(file => resetRagState(omit(file, ['localPath']))) }
  })
}
