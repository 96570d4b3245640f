/*
 * Shows the skills of a repository with a checkbox for each, and installs the chosen ones through
 * skillsController. The modal holds only whether an installation runs, as that decides how it may
 * be closed; the selection and the outcome of each skill belong to the form inside. Installing
 * takes the chosen skills in turn, and each goes from loading to success or error. At the end the
 * caller is told, and the dialog closes by itself only if nothing failed.
 */
import { Badge, Button, Checkbox } from '@mantine/core'
import { IconCheck, IconX } from '@tabler/icons-react'
import { useState } from 'react'
import type { Repository } from '../../../../../shared/skills/github-repository'
import type { DetectedSkill } from '../../../../../shared/skills/skills'
import { skillsController } from '../../../../agent/skills/skills'
import { useTranslate } from '../../../../locales/translate'
import { AdaptiveModal } from '../../../render/components/adaptive-modal'
import { describeFailure } from '../../../render/error-notices/toast-error'
import { turnSkill } from '../enabled-skills'

interface GitHubInstallModalProps extends Repository {
  opened: boolean
  onClose: () => void
  skills: readonly DetectedSkill[]
  onInstalled: () => void
}

/** Lets people choose among the skills of a repository, and installs them one after the other. */
export function GitHubInstallModal({ opened, onClose, owner, repo, skills, onInstalled }: GitHubInstallModalProps) {
  const t = useTranslate()
  // Held here and not in the form, because the modal needs it to bar other ways of closing during
  // a run. The form gets it together with its setter and disables its cancel button by it.
  const [isRunning, setRunning] = useState(false)
  return (
    <AdaptiveModal
      opened={opened}
      onClose={onClose}
      onlyButtonsClose={isRunning}
      withCloseButton={!isRunning}
      size="lg"
      title={t('Install Skills from {{owner}}/{{repo}}', { owner, repo })}
    >
      <InstallForm {...{ onClose, owner, repo, skills, onInstalled, isRunning, setRunning }} />
    </AdaptiveModal>
  )
}

/**
 * A skill that hasn't been tried has no status at all. The text exists only with 'error', so the
 * state has to be checked before it can be read.
 */
type Status = { state: 'loading' | 'success' } | { state: 'error'; error: string }

interface InstallFormProps extends Omit<GitHubInstallModalProps, 'opened'> {
  isRunning: boolean
  setRunning: (isRunning: boolean) => void
}

/** Gone with the dialog, so the next one begins afresh. */
function InstallForm({ onClose, owner, repo, skills, onInstalled, isRunning, setRunning }: InstallFormProps) {
  const t = useTranslate()
  // Read once, when the form appears. A single skill is chosen from the start; among several none
  // is, and the install button stays disabled until people choose.
  const [selected, setSelected] = useState(skills.length === 1 ? skills.map(({ path }) => path) : [])
  // Keyed by path like the selection, so two skills of the same name would keep separate outcomes.
  const [statuses, setStatuses] = useState<Readonly<Record<string, Status | undefined>>>({})

  // A refusal and a thrown error both end as an 'error' status instead of a rejection, so the loop
  // in install goes on to the next skill.
  const installOne = async (skillPath: string): Promise<Status> => {
    try {
      const { success, skillName, error } = await skillsController.installSkill(owner, repo, skillPath)
      if (!success) return { state: 'error', error: describeFailure(error, t('Install failed')) }
      // Uses the name that the installation reports, as the path is only where the skill lies in
      // the repository. It stands inside the try, so an error thrown here counts as a failed
      // installation too.
      turnSkill(skillName, true)
      return { state: 'success' }
    } catch (error) {
      return { state: 'error', error: describeFailure(error, t('Install failed')) }
    }
  }
  const install = async () => {
    setRunning(true)
    let hasFailed = false
    // Goes by the order of the list, not by that of the ticks: with a, b and c listed and c ticked
    // before a, a is installed first. The selection is the one at the time of the click, so boxes
    // changed during the run don't alter it.
    for (const { path } of skills.filter(({ path }) => selected.includes(path))) {
      // Builds on the current statuses. The ones that this function closed over are from the time
      // of the click, and spreading those would drop the results of earlier skills.
      setStatuses(current => ({ ...current, [path]: { state: 'loading' } }))
      const status = await installOne(path)
      setStatuses(current => ({ ...current, [path]: status }))
      // Once true it stays true. If the second of three fails, the third is still installed,
      // hasFailed ends as true and the dialog stays open with the error.
      hasFailed ||= status.state === 'error'
    }
    setRunning(false)
    // Called whatever the outcome, since some skills may be installed though others failed.
    onInstalled()
    if (!hasFailed) onClose()
  }

  // Comparing the numbers is enough, as the selection is filled with paths of this list. With 2 of
  // 3 chosen the box is indeterminate, and a click chooses all; with 3 of 3 a click empties the
  // selection.
  const isAllSelected = selected.length === skills.length
  return (
    <>
      {skills.length > 1 && (
        <div className="flex items-center justify-between gap-3 pt-1 pb-3">
          <Checkbox
            label={t('Select all')}
            data-autofocus
            checked={isAllSelected}
            indeterminate={selected.length > 0 && !isAllSelected}
            disabled={isRunning}
            onChange={() => setSelected(isAllSelected ? [] : skills.map(({ path }) => path))}
          />
          <span className="text-tint-tertiary">{t('{{count}} selected', { count: selected.length })}</span>
        </div>
      )}
      <ul className="-m-1 flex max-h-[50dvh] flex-col gap-2 overflow-y-auto p-1">
        {skills.map(({ name, path, description }) => (
          <li key={path} className="flex items-start gap-3 rounded-md border border-line p-3">
            <div className="min-w-0 flex-1">
              <Checkbox
                label={name}
                description={description}
                checked={selected.includes(path)}
                onChange={({ currentTarget: { checked } }) =>
                  setSelected(current => (checked ? [...current, path] : current.filter(other => other !== path)))
                }
              />
              <Failure status={statuses[path]} />
            </div>
            <StatusBadge status={statuses[path]} />
          </li>
        ))}
      </ul>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={onClose} disabled={isRunning}>
          {t('Cancel')}
        </AdaptiveModal.CloseButton>
        <Button
          data-autofocus={skills.length === 1 || undefined}
          disabled={selected.length === 0}
          loading={isRunning}
          onClick={install}
        >
          {t('Install Selected')}
        </Button>
      </AdaptiveModal.Actions>
    </>
  )
}

/**
 * The ref is a constant outside the component, so React calls it when the paragraph appears and
 * not on each rendering; a function made here would scroll the list again with every new status.
 * React may also pass null when the paragraph goes, hence the optional call.
 */
function Failure({ status }: { status: Status | undefined }) {
  return (
    status?.state === 'error' && (
      <p ref={bringIntoView} role="alert" className="ps-8 pt-1 wrap-anywhere text-tint-error">
        {status.error}
      </p>
    )
  )
}

/** The one that failed may stand far down in the list, among many that are installed. */
const bringIntoView = (text: HTMLElement | null) => text?.scrollIntoView({ block: 'nearest' })

/**
 * Shows nothing for a skill that hasn't been tried. After the checks for loading and success only
 * 'error' is left for the last badge.
 */
function StatusBadge({ status }: { status: Status | undefined }) {
  const t = useTranslate()
  if (!status) return null
  if (status.state === 'loading') return <Badge color="parlane-brand">{t('Installing')}</Badge>
  if (status.state === 'success')
    return (
      <Badge color="parlane-success" leftSection={<IconCheck size={12} />}>
        {t('Installed')}
      </Badge>
    )
  return (
    <Badge color="parlane-error" leftSection={<IconX size={12} />}>
      {t('Failed')}
    </Badge>
  )
}
