// What somebody writes into the soul and has not saved yet. It survives the dialog, another page and the program's end.
import { debounce } from 'es-toolkit'
import { z } from 'zod'
import { getLogger } from '../../../platform/logging/logger'
import { beforeClosing } from '../../../platform/storage/closing'

const SoulDraftSchema = z.object({
  text: z.string(),
  /** The stored soul that it was begun with. */
  base: z.string(),
})
type SoulDraft = z.infer<typeof SoulDraftSchema>

const KEY = 'soul-draft'
/** It is kept after this time without a change, in milliseconds. */
const QUIET_TIME = 300

const log = getLogger('soul-draft')
let draft: SoulDraft | undefined = read()

export const getSoulDraft = () => draft

export const dropSoulDraft = () => keepSoulDraft({ text: '', base: '' })

/** A text that is no other than the soul it was begun with is no draft. */
export function keepSoulDraft(written: SoulDraft): void {
  draft = written.text === written.base ? undefined : written
  write()
}

const write = debounce(() => {
  try {
    if (draft) localStorage.setItem(KEY, JSON.stringify(draft))
    else localStorage.removeItem(KEY)
  } catch (error) {
    log.warn('The draft of the soul could not be kept:', error)
  }
}, QUIET_TIME)

beforeClosing(() => write.flush())

function read(): SoulDraft | undefined {
  try {
    return SoulDraftSchema.safeParse(JSON.parse(localStorage.getItem(KEY) ?? 'null')).data
  } catch (error) {
    log.warn('The draft of the soul could not be read:', error)
    return undefined
  }
}
