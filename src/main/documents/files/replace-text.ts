// Writes texts of the user. A crash leaves the old text or the new one, and nothing else about the file changes.
import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { constants, type Stats } from 'node:fs'
import { access, type FileHandle, mkdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { replaceFile, writeToDisk } from '../../store/replace-file'
import { NOT_A_FILE } from './with-open-file'

/** A file can't be replaced where its folder, its owner or the system stands against it. */
const IRREPLACEABLE = ['EACCES', 'EBUSY', 'EPERM', 'EROFS', 'EXDEV']

/** Fails for an open file that must not be written. */
type Check = (file: FileHandle, path: string) => Promise<void>

/** The path must be free of links; folders that are missing are made. */
export async function replaceText(path: string, text: string | Uint8Array, check: Check): Promise<void> {
  const old = await stat(path).catch(orNothingIfMissing)
  if (!old) {
    await mkdir(dirname(path), { recursive: true })
    return replaceWhole(path, text, check)
  }
  if (!old.isFile()) throw new Error(NOT_A_FILE)
  await access(path, constants.W_OK)
  // Its other names must show the new text too.
  if (old.nlink > 1) return overwriteFile(path, text, check)
  try {
    await replaceWhole(path, text, check, old)
  } catch (error) {
    if (!IRREPLACEABLE.includes(codeOf(error))) throw error
    await overwriteFile(path, text, check)
  }
}

function replaceWhole(path: string, text: string | Uint8Array, check: Check, old?: Stats): Promise<void> {
  const unfinished = join(dirname(path), `.${randomUUID()}.writing`)
  return replaceFile(path, { path: unfinished, flags: 'wx' }, async file => {
    await check(file, unfinished)
    if (old) await takeAfter(file, old)
    await file.writeFile(text)
    if (old) await copyAccessList(path, unfinished)
  })
}

async function takeAfter(file: FileHandle, { uid, gid, mode }: Stats): Promise<void> {
  const own = await file.stat()
  if (own.uid !== uid || own.gid !== gid) await file.chown(uid, gid)
  await file.chmod(mode)
}

/**
 * Who else may open the file, and what programs have noted with it. Of an access list the mode shows only an outline: with
 * that alone the file's whole group could do what one person may. Node knows neither, but the tools of most Linux systems do.
 */
async function copyAccessList(from: string, to: string): Promise<void> {
  if (process.platform !== 'linux') return
  const args = ['--attributes-only', '--preserve=mode,xattr', '--', from, to]
  await promisify(execFile)('cp', args).catch(() => {}) // where they don't, mode and owner have to do
}

/** Without a moment in which the file is empty. It grows first: only that takes room, and where there is none it stays as it was. */
function overwriteFile(path: string, text: string | Uint8Array, check: Check): Promise<void> {
  const bytes = Buffer.from(text)
  return writeToDisk({ path, flags: 'r+' }, async file => {
    await check(file, path)
    const { size } = await file.stat()
    try {
      await writeFrom(size, bytes, file)
      await file.datasync()
    } catch (error) {
      await file.truncate(size)
      throw error
    }
    await writeFrom(0, bytes, file)
    await file.truncate(bytes.length)
  })
}

async function writeFrom(start: number, bytes: Uint8Array, file: FileHandle): Promise<void> {
  for (let place = start; place < bytes.length; ) {
    place += (await file.write(bytes, place, bytes.length - place, place)).bytesWritten
  }
}

function orNothingIfMissing(error: unknown): null {
  if (codeOf(error) === 'ENOENT') return null
  throw error
}

const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '')
