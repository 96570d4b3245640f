// One running copy for each user-data folder. A second start hands its arguments over and ends; while the first is
// ending itself, the second waits and takes its place.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

export interface InstanceLock {
  release(): void
}

const ANSWER_WITHIN_MS = 5000
const TAKEN = 'taken'
const GUARD_LEFT_BEHIND_MS = 5000

/** Whether the running copy takes the arguments; one that is ending doesn't. */
type TakeSecondStart = (args: string[]) => boolean

/** Gives the lock, or null when a running copy has taken the arguments. */
export async function lockInstance(
  userData: string,
  args: string[],
  takeSecondStart: TakeSecondStart,
): Promise<InstanceLock | null> {
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  const path = socketPath(userData)
  for (let tries = 0; tries < 1000; tries++) {
    if (await handOver(path, args)) return null
    const lock = await takeLock(path, takeSecondStart)
    if (lock) return lock
    await setTimeout(20) // another start is at it, or a copy is ending: soon it answers, or has gone
  }
  throw new Error(`Parlane cannot take its lock ${path}.`)
}

/** True when a running copy has taken the arguments, false when there is none or it is ending. */
async function handOver(path: string, args: string[]): Promise<boolean> {
  if (!mayAnswer(path)) return false
  return new Promise((resolve, reject) => {
    const socket = connect(path, () => socket.end(JSON.stringify(args)))
    socket.setTimeout(ANSWER_WITHIN_MS, () => {
      socket.destroy()
      reject(new Error('Parlane runs already, but does not answer.'))
    })
    socket.once('data', answer => resolve(answer.toString() === TAKEN)).once('error', () => resolve(false))
  })
}

/**
 * Null when another start is taking the lock at this moment. The socket of a copy that crashed must be removed first,
 * and an empty file, which only one can create, also on a full disk, guards removal and listening: otherwise two starts
 * at once both succeed.
 */
async function takeLock(path: string, takeSecondStart: TakeSecondStart): Promise<InstanceLock | null> {
  if (process.platform === 'win32') return listen(path, takeSecondStart) // a pipe ends with its process
  const guard = `${path}.guard`
  try {
    writeFileSync(guard, '', { flag: 'wx' })
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error
    const made = statSync(guard, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
    if (Date.now() - made > GUARD_LEFT_BEHIND_MS) rmSync(guard, { recursive: true, force: true })
    return null
  }
  try {
    if (await answers(path)) return null
    rmSync(path, { force: true })
    return await listen(path, takeSecondStart)
  } finally {
    rmSync(guard, { recursive: true, force: true })
  }
}

async function answers(path: string): Promise<boolean> {
  if (!mayAnswer(path)) return false
  return new Promise(resolve => {
    const socket = connect(path, () => {
      socket.destroy()
      resolve(true)
    })
    socket.once('error', () => resolve(false))
  })
}

/** A pipe of Windows is no file, so only asking tells. */
const mayAnswer = (path: string) => process.platform === 'win32' || existsSync(path)

async function listen(path: string, takeSecondStart: TakeSecondStart): Promise<InstanceLock | null> {
  const server: Server = createServer({ allowHalfOpen: true }, socket => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', data => {
      text += data
    })
    socket.on('error', () => {}) // the other start has gone
    socket.on('end', () => {
      const args = readArguments(text)
      socket.end(args && takeSecondStart(args) ? TAKEN : 'ending')
    })
  })
  const listening = await new Promise<boolean>(resolve => {
    server.once('error', () => resolve(false)).listen(path, () => resolve(true))
  })
  return listening ? { release: () => void server.close() } : null
}

function readArguments(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text)
    return Array.isArray(args) ? args.map(String) : null
  } catch {
    return null // somebody only looked whether we answer
  }
}

/** A socket's path holds about 100 bytes: for a longer one the system's run-time folder has to do. */
function socketPath(userData: string): string {
  const name = `parlane-${createHash('sha256').update(userData).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const inside = join(userData, 'instance.sock')
  if (Buffer.byteLength(inside) < 100) return inside
  const folder = process.env.XDG_RUNTIME_DIR ?? join(tmpdir(), `parlane-${process.getuid?.()}`)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return join(folder, `${name}.sock`)
}
