/*
 * Shows which model a knowledge base uses as a small rounded label. A stored string is parsed into
 * provider and model, turned into readable names and checked against the providers that are set
 * up; if that check fails, the label gets a warning icon and a reason. Bases that leave the choice
 * to the hosted service take another route, which depends on the sign-in.
 */
import { IconAlertTriangle } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import { parseKnowledgeBaseModelString } from '../../../../shared/knowledge-base/model-strings'
import { useTranslate } from '../../../locales/translate'
import { getProvidersWithKey } from '../../../models/lists/offered-providers'
import { useProviders } from '../../../models/lists/use-providers'
import { AppTooltip } from '../../render/components/app-tooltip'
import { useModelNames } from '../models/use-model-names'
import { goToAccount, useHostedModels } from './hosted-models'

/** A model that a base was given, and a warning where its provider is no longer set up. */
export function ModelPill({ model }: { model: string | null }) {
  const t = useTranslate()
  const { providers } = useProviders(getProvidersWithKey)
  const parsed = model ? parseKnowledgeBaseModelString(model) : null
  // Hooks have to run in the same order on every render, so a missing model is looked up as
  // undefined and the early return for it comes after the last hook.
  const names = useModelNames(parsed ? { provider: parsed.providerId, model: parsed.modelId } : undefined)
  if (!model) return <span className="text-tint-tertiary">{t('None')}</span>
  const name = names ? `${names.provider} | ${names.model}` : t('Unknown')
  // Compares the ids of providers only: a model without a known name reads "Unknown", but has no
  // warning as long as its provider is listed.
  if (providers.some(({ id }) => id === parsed?.providerId)) return <Pill>{name}</Pill>
  return <UnavailablePill name={name} reason={t('Provider unavailable')} />
}

/** All models of a base that leaves them to the hosted service. */
export function HostedModelsPill() {
  const t = useTranslate()
  const { isSignedIn, isMissing } = useHostedModels()
  // Tested before isMissing, so that people who are signed out get the reason they can act on,
  // with a click that leads to the account.
  if (!isSignedIn) {
    const reason = t('Sign in to ParlaneAI to use this knowledge base')
    return <UnavailablePill name="ParlaneAI" reason={reason} onClick={goToAccount} />
  }
  return isMissing ? <UnavailablePill name="ParlaneAI" reason={t('Provider unavailable')} /> : <Pill>ParlaneAI</Pill>
}

/**
 * Without onClick the button only carries the tooltip, which then opens on touch as well. With it
 * a tap belongs to the action.
 */
function UnavailablePill({ name, reason, onClick }: { name: string; reason: string; onClick?: () => void }) {
  return (
    <AppTooltip label={reason} openOnTouch={!onClick}>
      <button
        type="button"
        className={`flex max-w-full items-center gap-1 text-tint-error ${onClick ? '' : 'cursor-default'}`}
        onClick={onClick}
      >
        <Pill>{name}</Pill>
        <IconAlertTriangle size={14} className="shrink-0" role="img" aria-label={reason} />
      </button>
    </AppTooltip>
  )
}

export const Pill = ({ children }: { children: ReactNode }) => (
  <bdi
    className="block max-w-50 truncate rounded-full bg-background-secondary px-2 py-0.5"
    title={typeof children === 'string' ? children : undefined}
  >
    {children}
  </bdi>
)
