/*
 * Takes the address of a repository, has the platform scan it, and opens a dialog with the skills
 * that it holds. The address is read first, so the platform isn't asked about a text that names no
 * repository. Whatever goes wrong, and an empty result too, is told by a toast and opens no
 * dialog.
 */
import { Button, TextInput } from '@mantine/core'
import { useState } from 'react'
import { addresses } from '../../../../../shared/addresses'
import type { Repository } from '../../../../../shared/skills/github-repository'
import type { DetectedSkill } from '../../../../../shared/skills/skills'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { toastError } from '../../../render/error-notices/toast-error'
import { GitHubInstallModal } from './github-install-modal'
import { readRepositoryAddress } from './read-repository-address'

/** Looks into a repository for skills, and offers what it finds. */
export function GitHubInstall({ onInstalled }: { onInstalled: () => void }) {
  const t = useTranslate()
  const [address, setAddress] = useState('')
  const [isScanning, setScanning] = useState(false)
  const [found, setFound] = useState<Repository & { skills: DetectedSkill[] }>()
  // Kept apart from found: closing sets only this one, so the dialog stays mounted and has its
  // title and list while it goes. The next scan that finds something replaces found and opens it
  // again.
  const [isOpen, setOpen] = useState(false)

  const scan = async () => {
    const repository = readRepositoryAddress(address)
    if (!repository) return toastActions.add(t('Please enter a valid GitHub repository URL'))
    setScanning(true)
    try {
      const skills = await platform.scanRepo(repository.owner, repository.repo)
      // This leaves from within the try, so finally still ends the scanning. An earlier result
      // stays as it was.
      if (skills.length === 0) return toastActions.add(t('No skills found in this repository'))
      setFound({ ...repository, skills })
      setOpen(true)
    } catch (error) {
      // The general text is used only if the error yields no reason.
      toastError(error, reason => reason ?? t('Failed to scan repository'))
    } finally {
      // Runs after success, after an error and after the return for an empty result. Without it
      // the button would keep loading and onSubmit would ignore further attempts.
      setScanning(false)
    }
  }
  return (
    <>
      <form
        className="flex items-end gap-2 rounded-lg border border-line p-4"
        onSubmit={event => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // Keeps a second scan from starting while one runs, whichever way the form is submitted.
          if (!isScanning) void scan()
        }}
      >
        <TextInput
          className="min-w-0 flex-1"
          label={t('Install from GitHub Repository')}
          autoFocus
          placeholder={`${addresses.githubSite}/owner/repo`}
          dir="ltr"
          value={address}
          onChange={event => setAddress(event.currentTarget.value)}
        />
        <Button type="submit" loading={isScanning}>
          {t('Scan')}
        </Button>
      </form>
      {found && (
        <GitHubInstallModal {...found} opened={isOpen} onClose={() => setOpen(false)} onInstalled={onInstalled} />
      )}
    </>
  )
}
