// What somebody writes into the soul and has not saved yet. It survives the dialog, another page and the program's end.
import { debounce } from 'es-toolkit'
import { z } from 'zod'
import { beforeClosing } from '../../../platform/storage/closing'
import { keepLocally, readLocally } from '../../../platform/ui-state/local-storage'

const SoulDraftSchema = z.object({
  text: z.string(),
  /** The stored soul that it was begun with. */
  base: z.string(),
})
type SoulDraft = z.infer<typeof SoulDraftSchema>

const KEY = 'soul-draft'
/** It is kept after this time without a change, in milliseconds. */
const QUIET_TIME = 300

let draft: SoulDraft | undefined = readLocally(KEY, SoulDraftSchema)

export const getSoulDraft = () => draft

export const dropSoulDraft = () => keepSoulDraft({ text: '', base: '' })

/** A text that is no other than the soul it was begun with is no draft. */
export function keepSoulDraft(written: SoulDraft): void {
  draft = written.text === written.base ? undefined : written
  write()
}

const write = debounce(() => keepLocally(KEY, draft), QUIET_TIME)

beforeClosing(() => write.flush())
