/*
 * Shows the folders an agent may use in a chat, with a way to remove them, and below them recent
 * folders and a button to add others. Both lists and the three changes come from one hook for the
 * session, so this component keeps no copy of them; a change reaches the page when the hook
 * delivers new lists. A second hook tells which of the folders stay closed to the agent, and those
 * get a warning below their name.
 */
import { ActionIcon, Button, Divider } from '@mantine/core'
import { IconFolder, IconFolderPlus, IconX } from '@tabler/icons-react'
import { useRef } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { ExactText } from '../../../render/components/exact-text'
import { runAction } from '../../message/message-actions/run-action'
import { Choice } from './choice'
import { getFolderName, useClosedDirectories, useWorkingDirectories } from './permissions'

/** The folders that an agent reads and writes unasked. */
export function WorkingDirectoryList({ sessionId, disabled = false }: { sessionId: string; disabled?: boolean }) {
  const t = useTranslate()
  // What is left after the two lists are taken out are the operations, called as
  // change.removeWorkingDirectory and so on.
  const { workingDirectories, availableRecentDirectories, ...change } = useWorkingDirectories(sessionId)
  // Matched against the rows by the exact path, so both hooks have to spell a folder the same way.
  const closed = useClosedDirectories(sessionId, { looks: true })
  // The one control that is rendered whatever the lists hold, and so the place where the focus can
  // wait.
  const addButton = useRef<HTMLButtonElement>(null)
  /** The row that people press goes, and a menu without the focus hears no keys, Escape among them. */
  const runAndStay = (action: () => unknown) => () => {
    // Has to come before the action: once the pressed row is removed from the page, the focus it
    // had is lost. While the list is disabled the button can't take the focus, but the rows are
    // disabled then too.
    addButton.current?.focus()
    runAction(action)()
  }
  return (
    <>
      <p className="px-2 pt-1 pb-2 text-xs text-tint-tertiary">
        {t('Grant the agent read/write access to local folders without per-action approval.')}
      </p>
      {workingDirectories.map(path => (
        <div key={path} className="flex items-center gap-2 py-1 ps-2 pe-1">
          <IconFolder size={16} className="shrink-0 text-tint-secondary" aria-hidden />
          <div className="min-w-0 flex-1">
            <AppTooltip label={<FolderPath path={path} />} openDelay={400} multiline maw={360}>
              <span className="block truncate">
                <ExactText text={getFolderName(path)} />
              </span>
            </AppTooltip>
            {closed.includes(path) && (
              <p className="text-xs text-tint-warning">
                {t(
                  'The agent still has to ask here, as this folder is missing, belongs to the system or holds all your files.',
                )}
              </p>
            )}
          </div>
          <ActionIcon
            size={24}
            color="parlane-error"
            aria-label={t('{{label}}: {{value}}', { label: t('Remove'), value: path })}
            disabled={disabled}
            onClick={runAndStay(() => change.removeWorkingDirectory(path))}
          >
            <IconX size={14} />
          </ActionIcon>
        </div>
      ))}
      {availableRecentDirectories.length > 0 && <Divider my={4} label={t('Recent')} />}
      {availableRecentDirectories.map(path => (
        <Choice
          key={path}
          title={<ExactText text={getFolderName(path)} />}
          text={<FolderPath path={path} />}
          aria-label={path}
          disabled={disabled}
          onClick={runAndStay(() => change.selectRecentDirectory(path))}
        />
      ))}
      <Button
        ref={addButton}
        fullWidth
        size="compact-sm"
        variant="light"
        className="mt-2"
        leftSection={<IconFolderPlus size={16} />}
        disabled={disabled}
        onClick={runAction(change.addWorkingDirectory)}
      >
        {t('Add Folder')}
      </Button>
    </>
  )
}

/** Reads from left to right, also in an Arabic window. */
const FolderPath = ({ path }: { path: string }) => (
  <span dir="ltr" className="wrap-anywhere">
    <ExactText text={path} />
  </span>
)
