/*
 * Lets people adjust the summary prompt before a chat is compacted by hand. The form starts from
 * the prompt in the settings or the standard one, keeps all edits in its own state, and on
 * confirmation closes the dialog and starts the run with the combined text. Nothing is written
 * back to the settings.
 */
import { Button, Text, Textarea } from '@mantine/core'
import { useState } from 'react'
import { languageNameMap } from '../../../../../shared/settings/languages'
import { getDefaultCompactionPrompt } from '../../../../core/compaction/compaction-prompt'
import { runCompactionWithUIState } from '../../../../engine/compaction/compaction'
import { useTranslate } from '../../../../locales/translate'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { AdaptiveModal } from '../../../render/components/adaptive-modal'

interface CompactionPromptFormProps {
  sessionId: string
  onClose: () => void
}

/** Asks how the older messages are to be summarised. What is changed here holds for this one time. */
export function CompactionPromptDialog({ opened, ...form }: CompactionPromptFormProps & { opened: boolean }) {
  const t = useTranslate()
  return (
    <AdaptiveModal opened={opened} onClose={form.onClose} size="lg" title={t('Compress Conversation')}>
      {/* Gone when the dialog has closed: the next time it begins with the standard prompt. */}
      <CompactionPromptForm {...form} />
    </AdaptiveModal>
  )
}

function CompactionPromptForm({ sessionId, onClose }: CompactionPromptFormProps) {
  const t = useTranslate()
  // A saved prompt of nothing but spaces counts as none, and the standard prompt in the chosen
  // language takes its place.
  const defaultPrompt = useSettingsStore(
    ({ compactionPrompt, language }) =>
      compactionPrompt?.trim() || getDefaultCompactionPrompt(languageNameMap[language]),
  )
  // The default is taken over just once, when the form mounts. If the settings change while it is
  // open, the typed text stays, and Reset brings in the newer default.
  const [prompt, setPrompt] = useState(defaultPrompt)
  const [instructions, setInstructions] = useState('')

  // Closes first and doesn't wait for the run, which may take long; the session's compaction state
  // reports on it.
  const confirm = () => {
    onClose()
    // Empty parts are left out before joining: prompt "A" with instructions "B" gives "A", a blank
    // line and "B", while blank instructions give plain "A". The prompt itself can't be blank
    // here, since the button is disabled then.
    void runCompactionWithUIState(sessionId, {
      force: true,
      prompt: [prompt.trim(), instructions.trim()].filter(Boolean).join('\n\n'),
    })
  }
  return (
    <>
      <Text c="parlane-secondary" mb="md">
        {t('Summarize earlier messages to reduce context usage. Your conversation history will remain available.')}
      </Text>
      <Textarea
        label={t('Compaction Prompt')}
        description={t('Changes here apply only to this compression.')}
        autosize
        minRows={6}
        maxRows={12}
        value={prompt}
        onChange={event => setPrompt(event.currentTarget.value)}
      />
      <div className="flex justify-end py-1">
        <Button size="compact-sm" variant="subtle" onClick={() => setPrompt(defaultPrompt)}>
          {t('Reset')}
        </Button>
      </div>
      <Textarea
        label={t('Additional Instructions')}
        placeholder={t('For example, preserve all file paths and unfinished tasks.')}
        autosize
        minRows={2}
        maxRows={4}
        data-autofocus
        value={instructions}
        onChange={event => setInstructions(event.currentTarget.value)}
      />
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={onClose} />
        <Button disabled={!prompt.trim()} onClick={confirm}>
          {t('Confirm')}
        </Button>
      </AdaptiveModal.Actions>
    </>
  )
}
