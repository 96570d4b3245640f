/*
 * Lets people try a provider's credential by putting test requests to one of its models. The
 * button is disabled, with the reason as its tooltip, until credentials and a model are there. It
 * opens a list of models, and choosing one starts the test, whose state opens and fills a second
 * dialog. Capabilities that the test has shown are then written back to the provider's model list.
 * Closing the result stops the test, and a stopped test stores nothing.
 */
import { Button, Loader } from '@mantine/core'
import { IconCircleCheck, IconCircleX } from '@tabler/icons-react'
import { useRef, useState } from 'react'
import {
  mergeSharedOAuthProviderSettings,
  resolveEffectiveApiKey,
} from '../../../../shared/models/sign-in/provider-credentials'
import type {
  ProviderBaseInfo,
  ProviderModelInfo,
  ProviderSettings,
} from '../../../../shared/providers/provider-records'
import { type Translate, useTranslate } from '../../../locales/translate'
import type { CapabilityTest, StepResult } from '../../../models/capability-test/test-model-capabilities'
import { filterModelsForSelector } from '../../../models/lists/model-search'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { useProviderSettings, useSettingsStore } from '../../../platform/settings/current-settings'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { AppTooltip } from '../../render/components/app-tooltip'
import { WithDisabledTooltip } from '../../render/components/with-disabled-tooltip'
import { ModelIcon } from '../../render/model-icon/model-icon'
import { TestId } from '../../test-ids'
import { nameOf } from '../models/model-list'
import { addFoundCapabilities, useCapabilityTest } from '../models/use-capability-test'
import { useProviderModels } from './use-provider-models'

/** Asks one of the provider's models something, to see whether its credential is right. */
export function ConnectionCheck({ provider }: { provider: ProviderBaseInfo }) {
  const t = useTranslate()
  const { providerSettings } = useProviderSettings(provider.id)
  const { models: allModels, changeModels } = useProviderModels(provider)
  const models = filterModelsForSelector(allModels, undefined, provider.id) // others answer no question
  const [isChoosing, setChoosing] = useState(false)
  const [model, setModel] = useState<ProviderModelInfo>()
  // `state` also decides whether the result dialog is open: it is undefined before a test and
  // again after `stop`, so stopping and closing are one act.
  const { state, start, stop } = useCapabilityTest()
  const button = useRef<HTMLButtonElement>(null)
  // The list in which people chose the model is gone by now, and can't have the focus back.
  const keepFocus = () => {
    // Browsers move the focus to the body when the focused element disappears. Only then does the
    // button take it; a focus that people have since put elsewhere is left alone.
    if (document.activeElement === document.body) button.current?.focus()
  }
  // Passes the settings of all providers, not just this one's, because the merge of shared sign-in
  // settings needs to look beyond a single record.
  const hasCredential = useSettingsStore(
    ({ providers }) => !!resolveEffectiveApiKey(mergeSharedOAuthProviderSettings(provider.id, providers), 'desktop'),
  )
  const obstacle = findObstacle(t, provider.id, hasCredential, providerSettings, models)

  // Runs one test from the choice to the stored result. The dialog follows `state` in the
  // meantime, so this method only deals with what has to happen once the test is over.
  const check = async (chosen: ProviderModelInfo) => {
    setChoosing(false)
    // Not cleared by `stop`, so the name stays in the result dialog while that fades out.
    setModel(chosen)
    const result = await start(provider.id, chosen.modelId)
    // Undefined means that the test was stopped or replaced by another. Going on would report or
    // store the outcome of a test that people gave up.
    if (!result) return
    // Only the plain text request decides whether the check failed. A model that refuses images or
    // tools can still have a working key, so those errors are shown but not reported.
    if (result.basicTest?.status === 'error') {
      const { modelId } = chosen
      trackingEvent('key_verify_failed', { provider: provider.id, modelId }, result.basicTest.httpStatus)
    }
    const known = chosen.capabilities ?? []
    const capabilities = addFoundCapabilities(known, result)
    // Capabilities are added and none is removed, so for a list without duplicates an equal length
    // means nothing new. With `['vision']` known and only vision succeeding, 1 equals 1 and
    // nothing is written; if tools succeed too, 2 differs from 1 and the list is stored.
    if (capabilities.length === known.length) return
    // Works on the list handed to the callback, not on the one from before the test. A model that
    // is missing from it by then is not put back.
    changeModels(list => list.map(other => (other.modelId === chosen.modelId ? { ...other, capabilities } : other)))
  }
  return (
    <>
      <WithDisabledTooltip reason={obstacle}>
        <Button
          ref={button}
          variant="default"
          disabled={obstacle !== undefined}
          data-testid={TestId.settings.providerCheck}
          onClick={() => setChoosing(true)}
        >
          {t('Check')}
        </Button>
      </WithDisabledTooltip>
      <AdaptiveModal opened={isChoosing} onClose={() => setChoosing(false)} title={t('Select Test Model')}>
        <div className="-m-1 flex max-h-[60dvh] flex-col overflow-y-auto p-1">
          {models.map(candidate => (
            <button
              key={candidate.modelId}
              type="button"
              className="flex min-h-10 shrink-0 items-center gap-2.5 rounded-md px-2 text-start wrap-anywhere hover:bg-background-hover"
              onClick={() => void check(candidate)}
            >
              <ModelIcon modelId={candidate.modelId} providerId={provider.id} size={18} />
              {nameOf(candidate)}
            </button>
          ))}
        </div>
      </AdaptiveModal>
      <AdaptiveModal
        opened={state !== undefined}
        onClose={stop}
        onExitTransitionEnd={keepFocus}
        title={t('Model Test Results')}
      >
        <div className="flex flex-col gap-3">
          <p className="font-medium wrap-anywhere">{model && nameOf(model)}</p>
          <div role="status" className="flex flex-col gap-3">
            {state && <Results {...state} />}
          </div>
        </div>
        <AdaptiveModal.Actions>
          <Button onClick={stop}>{t('Confirm')}</Button>
        </AdaptiveModal.Actions>
      </AdaptiveModal>
    </>
  )
}

/** Why there is nothing to check yet. */
function findObstacle(
  t: Translate,
  providerId: string,
  hasCredential: boolean,
  settings: ProviderSettings | undefined,
  models: readonly ProviderModelInfo[],
): string | undefined {
  // Bedrock is checked for its pair of keys instead of an API key, and one of the two is not
  // enough. The region plays no part here.
  if (providerId === 'bedrock' && !(settings?.accessKey && settings.secretKey)) {
    return t('AWS Access Key ID and Secret Access Key are required to check connection')
  }
  if (providerId !== 'bedrock' && !hasCredential) return t('API Key is required to check connection')
  // Comes last, so a missing credential is named before a missing model. Undefined is what enables
  // the button.
  return models.length ? undefined : t('Add at least one model to check connection')
}

/**
 * Has three stages: a failed text request hides the other steps and quotes the error, an
 * unfinished one shows a single loader, and a successful one opens the table with a row for each
 * step.
 */
function Results({ basicTest, visionTest, toolTest }: CapabilityTest) {
  const t = useTranslate()
  if (basicTest?.status === 'error') {
    return (
      <>
        <p className="text-tint-error">
          {t(
            'Connection failed! Please make sure the API key was copied completely, has no extra spaces, has sufficient balance, matches the provider, and has not expired.',
          )}
        </p>
        <p dir="auto" className="max-h-60 overflow-y-auto text-xs text-tint-secondary wrap-anywhere select-text">
          {basicTest.error}
        </p>
      </>
    )
  }
  // Covers a step that has not been reported yet as well as one that is pending.
  if (basicTest?.status !== 'success') return <Pending />
  return (
    <>
      <p className="text-tint-success">{t('Connection successful!')}</p>
      <dl className="flex flex-col gap-2">
        <Result name={t('Text Request')} step={basicTest} />
        <Result name={t('Vision Request')} step={visionTest} failure={t('This model does not support vision')} />
        <Result name={t('Tool Use Request')} step={toolTest} failure={t('This model does not support tool use')} />
      </dl>
    </>
  )
}

/**
 * A step that has not begun is undefined and leaves the row with its name alone. `failure` labels
 * the error icon and precedes the error in the tooltip; the text request passes none because its
 * row is drawn only after success.
 */
function Result({ name, step, failure = '' }: { name: string; step: StepResult | undefined; failure?: string }) {
  const t = useTranslate()
  return (
    <div className="flex items-center gap-2">
      <dt>{name}:</dt>
      <dd className="flex">
        {step?.status === 'success' && (
          <IconCircleCheck size={20} role="img" aria-label={t('Test successful')} className="text-tint-success" />
        )}
        {step?.status === 'error' && (
          <AppTooltip label={`${failure}: ${step.error}`} multiline maw={320} openOnTouch withArrow>
            <button type="button" aria-label={failure} className="cursor-help text-tint-error">
              <IconCircleX size={20} />
            </button>
          </AppTooltip>
        )}
        {step?.status === 'pending' && <Pending />}
      </dd>
    </div>
  )
}

/**
 * Stands in for the whole result until the text request has answered, and later for single rows.
 */
function Pending() {
  const t = useTranslate()
  return (
    <span className="flex items-center gap-2 text-tint-secondary">
      <Loader size={16} />
      {t('Testing...')}
    </span>
  )
}
