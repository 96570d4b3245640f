import { Button } from '@mantine/core'
import { useEffect, useRef, useState } from 'react'
import { SOUL_MAX_CHARS } from '../../../../shared/settings/session-settings'
import {
  buildSoulTemplate,
  isLongerThanPrompt,
  MAX_STORED_SOUL_CHARS,
  readSoul,
  updateSoul,
} from '../../../agent/memory/soul'
import { translate, useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { tellUnsaved, toastActions } from '../../../platform/ui-state/toasts'
import { AppTooltip } from '../../render/components/app-tooltip'
import { confirmDiscard } from '../../render/components/dialogs/confirm-discard'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { GrowingTextarea } from '../../render/components/growing-textarea'
import { dropSoulDraft, getSoulDraft, keepSoulDraft } from './soul-draft'

const log = getLogger('soul-editor')

/** The text that says who the agent is. */
export function SoulEditor() {
  const t = useTranslate()
  /** The stored text that people began with; nothing until it is read. */
  const [base, setBase] = useState<string>()
  const [text, setText] = useState('')
  const [isSaving, setSaving] = useState(false)
  const field = useRef<HTMLTextAreaElement>(null)
  const isInserting = useRef(false)

  const load = async () => {
    try {
      const { content } = await readSoul()
      const draft = getSoulDraft()
      setBase(draft?.base ?? content)
      setText(draft?.text ?? content)
    } catch (error) {
      log.error('The soul could not be read:', error)
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void load(), [])

  const isLoaded = base !== undefined
  const isChanged = isLoaded && text !== base
  const isTooLong = text.length > MAX_STORED_SOUL_CHARS

  const write = (written: string) => {
    setText(written)
    // What was written before the template is kept until somebody writes into that or saves it.
    if (isLoaded && !isInserting.current) keepSoulDraft({ text: written, base })
  }
  /** As if it was typed: whoever has pressed the wrong button takes it back with the keys for that. */
  const insertTemplate = () => {
    field.current?.focus()
    field.current?.select()
    isInserting.current = true
    document.execCommand('insertText', false, buildSoulTemplate())
    isInserting.current = false
  }
  const save = async () => {
    if (!isLoaded) return
    setSaving(true)
    keepSoulDraft({ text, base })
    try {
      const stored = await store(text, base)
      if (stored === undefined) return
      // Whoever has written on meanwhile goes on from what is stored now.
      keepSoulDraft({ text: getSoulDraft()?.text ?? stored, base: stored })
      setBase(stored)
      toastActions.add(t('Saved. Running agent sessions keep their snapshot; new sessions use the updated Soul.'))
    } catch (error) {
      log.error('The soul could not be saved:', error)
      tellUnsaved()
    } finally {
      setSaving(false)
    }
  }
  const discard = async () => {
    if (!(await confirmDiscard())) return
    dropSoulDraft()
    await load()
  }
  return (
    <div className="flex flex-col gap-3">
      <GrowingTextarea
        ref={field}
        aria-label="Soul"
        dir="auto"
        minRows={14}
        maxRows={28}
        classNames={{ input: 'font-mono text-xs [font-variant-ligatures:none]' }}
        disabled={!isLoaded}
        error={isTooLong && t('{{count}} / {{max}} characters', { count: text.length, max: MAX_STORED_SOUL_CHARS })}
        value={text}
        onChange={event => write(event.currentTarget.value)}
      />
      {!isTooLong && isLongerThanPrompt(text) && (
        <p role="status" className="text-sm text-tint-warning">
          {t('Your agent reads only the first {{max}} of {{count}} characters.', {
            count: text.length,
            max: SOUL_MAX_CHARS,
          })}
        </p>
      )}
      <div className="flex flex-wrap items-center gap-2">
        <Button disabled={!isChanged || isTooLong} loading={isSaving} onClick={() => void save()}>
          {t('Save')}
        </Button>
        <AppTooltip label={t('Replace the content with the default template')}>
          <Button variant="default" disabled={!isLoaded} onClick={insertTemplate}>
            {t('Reset to template')}
          </Button>
        </AppTooltip>
        {isChanged && (
          <>
            <Button variant="subtle" onClick={() => void discard()}>
              {t('Discard Changes')}
            </Button>
            <span className="text-tint-tertiary">{t('Unsaved changes')}</span>
          </>
        )}
      </div>
    </div>
  )
}

/**
 * Agents write the soul, too: what somebody else has stored since is replaced only after a question. Gives what is stored
 * then, or nothing when people would rather write on.
 */
async function store(text: string, base: string): Promise<string | undefined> {
  const outcome = await updateSoul(content => (content === base || content === text ? text : { found: content }))
  if ('record' in outcome) return outcome.record.content
  const mayReplace = await openDialog('confirm', {
    title: 'Soul',
    message: translate('Your agent has changed the Soul since you began to write. Do you want to replace its text?'),
    confirmText: translate('Save'),
    cancelText: translate('Continue Editing'),
    danger: true,
  })
  return mayReplace ? store(text, outcome.found) : undefined
}
