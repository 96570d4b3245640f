/*
 * Renders the settings page for knowledge bases: a heading with an add button, and below it either
 * a notice that the platform can not run them or the list with its loading, error and empty
 * states. The platform check comes first, because its answer is handed to the list query and also
 * picks the branch that is drawn. Both ways of creating a base set the same flag, which opens one
 * dialog. The damage notice and the invitation appear only once a list has arrived and is empty.
 */
import { Alert, Button, Loader } from '@mantine/core'
import { IconAlertTriangle, IconInfoCircle, IconPlus } from '@tabler/icons-react'
import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { getErrorMessage } from '../../../../shared/errors/error-status'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { useKnowledgeBases } from '../../../platform/knowledge-base/knowledge-base-queries'
import { LoadFailure } from '../controls/load-failure'
import { CreateKnowledgeBase } from './create-knowledge-base'
import { goToAccount, useHostedModels, usesHostedModels } from './hosted-models'
import { KnowledgeBaseCard } from './knowledge-base-card'

/** The collections of files that chats can search: people make them, fill them and delete them here. */
export function KnowledgeBasePage() {
  const t = useTranslate()
  const isUnsupported = useIsUnsupported()
  // The check counts as supported until it is answered, so the first render passes true here and
  // false follows only when the platform turns out to be unsupported.
  const { data: bases, error, refetch } = useKnowledgeBases(!isUnsupported)
  const { isSignedIn } = useHostedModels()
  const [isCreating, setCreating] = useState(false)
  const create = () => setCreating(true)
  const addButton = useRef<HTMLButtonElement>(null)
  // Only for the button in the invitation, which is unmounted as soon as the list has an entry.
  // The button in the heading stays mounted in every state, so it can take the focus later.
  const createFirst = () => {
    addButton.current?.focus() // Gets the focus back from the dialog, when the invitation is gone.
    create()
  }
  return (
    <div className="@container flex flex-col gap-5">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className="text-xl font-semibold">{t('Knowledge Base')}</h2>
        <Button
          ref={addButton}
          variant="default"
          leftSection={<IconPlus size={16} />}
          disabled={isUnsupported}
          onClick={create}
        >
          {t('Add')}
        </Button>
      </div>
      {isUnsupported ? (
        <Alert color="parlane-warning" icon={<IconAlertTriangle />} title={t('Platform Not Supported')}>
          {t(
            'Knowledge Base functionality is not available on Windows ARM64 due to library compatibility issues. This feature is supported on Windows x64, macOS, and Linux.',
          )}
        </Alert>
      ) : (
        <>
          {error && (
            <LoadFailure
              text={t('Failed to fetch knowledge base list, Error: {{error}}', {
                error: t.any(getErrorMessage(error)),
              })}
              onRetry={refetch}
            />
          )}
          {!isSignedIn && bases?.some(usesHostedModels) && <SignInReminder />}
          {!bases && !error && <Loader className="self-center" />}
          {bases?.length === 0 && <DamageNotice />}
          {bases?.length === 0 && <Invitation onCreate={createFirst} />}
          {bases?.map(base => (
            <KnowledgeBaseCard key={base.id} base={base} />
          ))}
        </>
      )}
      <CreateKnowledgeBase opened={isCreating} onClose={() => setCreating(false)} />
    </div>
  )
}

/**
 * The page asks whether some base uses hosted models, so this appears once above the cards,
 * however many of them need the sign-in.
 */
function SignInReminder() {
  const t = useTranslate()
  return (
    <Alert color="parlane-warning" icon={<IconAlertTriangle />} title={t('Sign in to ParlaneAI')}>
      <p>
        {t(
          'Your ParlaneAI knowledge base requires an active login. Please sign in to ParlaneAI to use this knowledge base.',
        )}
      </p>
      <Button size="compact-sm" variant="default" className="mt-2" onClick={goToAccount}>
        {t('Log in to ParlaneAI')}
      </Button>
    </Alert>
  )
}

/** Whoever had some would look for them here. */
function DamageNotice() {
  const t = useTranslate()
  // Asked only when this notice is mounted, which the page does for an empty list: people who
  // still see their bases never cause the search.
  const { data: file } = useQuery({
    queryKey: ['knowledge-base-damage'],
    queryFn: () => platform.getKnowledgeBaseController().findDamaged(),
  })
  // Nothing is drawn while the search runs, when it fails or when it finds no file. The invitation
  // below stands on its own then.
  if (!file) return null
  return (
    <Alert color="parlane-warning" icon={<IconAlertTriangle />}>
      <p className="wrap-anywhere">
        {t('Your knowledge bases were damaged on disk. What is left of them was put aside as {{file}}.', { file })}
      </p>
    </Alert>
  )
}

/**
 * Gets its action from the page, which owns both the flag of the dialog and the button that
 * receives the focus.
 */
function Invitation({ onCreate }: { onCreate: () => void }) {
  const t = useTranslate()
  return (
    <section className="flex flex-col items-center gap-3 rounded-lg border border-line px-4 py-8 text-center">
      <IconInfoCircle size={32} className="text-tint-tertiary" aria-hidden />
      <h3 className="font-semibold">{t('No Knowledge Base Yet')}</h3>
      <p className="max-w-md text-tint-secondary">
        {t(
          'Create your first knowledge base to start adding documents and enhance your AI conversations with contextual information.',
        )}
      </p>
      <Button variant="default" leftSection={<IconPlus size={16} />} onClick={onCreate}>
        {t('Create First Knowledge Base')}
      </Button>
    </section>
  )
}

/** The database that holds the vectors does not run on Windows with an ARM processor. */
function useIsUnsupported(): boolean {
  // While the answer is pending or could not be had, the default of false lets the page try the
  // list instead of showing the warning. Platform and processor stay the same while the program
  // runs, so the answer never goes stale.
  const { data = false } = useQuery({
    queryKey: ['knowledge-base-unsupported'],
    // The processor is asked for only on Windows: with "darwin" the first comparison is false and
    // getArch is not called. With "win32" and "x64" the second one gives false.
    queryFn: async () => (await platform.getPlatform()) === 'win32' && (await platform.getArch()) === 'arm64',
    staleTime: Number.POSITIVE_INFINITY,
  })
  return data
}
