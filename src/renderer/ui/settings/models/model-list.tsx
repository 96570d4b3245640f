/*
 * Shows a provider's models as a list with an optional search, and gives each row the buttons that
 * its caller has handlers for. The list holds nothing but the search text; edits, deletions and
 * choices are passed up, and the rows change when the caller hands in new properties. Each row
 * shows the name, then the facts known about the model as small icons with tooltips.
 */
import { ActionIcon, Badge, TextInput } from '@mantine/core'
import {
  IconArrowBarToUp,
  IconBulb,
  IconCircleMinus,
  IconCirclePlus,
  IconDatabase,
  IconEye,
  IconPencil,
  IconSearch,
  IconTool,
  IconTrash,
} from '@tabler/icons-react'
import { type ReactNode, useState } from 'react'
import type { ProviderModelInfo } from '../../../../shared/providers/provider-records'
import { formatCompactNumber } from '../../../core/format/numbers'
import { useTranslate } from '../../../locales/translate'
import { AppTooltip } from '../../render/components/app-tooltip'
import { ignoreSecondClick } from '../../render/components/open-dialogs'
import { ModelIcon } from '../../render/model-icon/model-icon'
import { ModelLabels } from '../../render/model-icon/model-labels'
import { AutomationAdjacentAttr, TestId } from '../../test-ids'

interface ModelListProps {
  models: readonly ProviderModelInfo[]
  providerId: string
  /** Names the list for screen readers. */
  label: string
  showSearch?: boolean
  /** Each action has its button in the rows when it is given. */
  onEditModel?: (model: ProviderModelInfo) => void
  /**
   * Gets the ID alone, while editing gets the whole record.
   */
  onDeleteModel?: (modelId: string) => void
  /** Puts a model on another list, or takes it off. */
  choice?: {
    /**
     * The caller owns this list of IDs. A row shows the button for removing or adding according to
     * it, so add and remove must lead to a new list for the button to change.
     */
    chosenIds: readonly string[]
    add: (model: ProviderModelInfo) => void
    remove: (modelId: string) => void
  }
}

/**
 * What the list doesn't use itself is collected in row and spread into each ModelRow, so a new
 * action for rows needs no change here.
 */
export function ModelList({ models, showSearch = false, label, ...row }: ModelListProps) {
  const t = useTranslate()
  const [search, setSearch] = useState('')
  // A search of blanks alone shows every model. Otherwise case doesn't matter, and the text is
  // looked for in the name on display: for a model with a nickname that is the nickname, not the
  // ID.
  const found = search.trim()
    ? models.filter(model => nameOf(model).toLowerCase().includes(search.toLowerCase()))
    : models
  // The search field depends on models and not on found, so it stays when nothing matches and
  // people can correct their text. The message below tells an empty list from a search without
  // matches. Rows are keyed by modelId, which therefore has to be unique within the list.
  return (
    <div className="flex min-h-0 flex-col gap-2">
      {showSearch && models.length > 0 && (
        <TextInput
          aria-label={t('Search models...')}
          placeholder={t('Search models...')}
          leftSection={<IconSearch size={16} />}
          value={search}
          onChange={event => setSearch(event.currentTarget.value)}
          data-autofocus
        />
      )}
      {found.length > 0 ? (
        <ul
          aria-label={label}
          data-testid={TestId.settings.providerModelList}
          // Where a row was deleted the next one moves up: a double click must not delete both.
          onClickCapture={row.onDeleteModel && ignoreSecondClick}
          className="min-h-0 overflow-y-auto rounded-md border border-line *:not-last:border-b *:not-last:border-line"
        >
          {found.map(model => (
            <ModelRow key={model.modelId} model={model} {...row} />
          ))}
        </ul>
      ) : (
        <p className="rounded-md border border-line px-3 py-8 text-center text-tint-tertiary">
          {search.trim() ? t('No models found matching your search') : t('No models available')}
        </p>
      )}
    </div>
  )
}

/**
 * Uses || rather than ??, so that an empty nickname gives way to the ID as well.
 */
export const nameOf = ({ nickname, modelId }: ProviderModelInfo) => nickname || modelId

/**
 * Derived from the list's properties, so that the actions of both stay in step.
 */
type ModelRowProps = Omit<ModelListProps, 'models' | 'label' | 'showSearch'> & { model: ProviderModelInfo }

function ModelRow({ model, providerId, onEditModel, onDeleteModel, choice }: ModelRowProps) {
  const t = useTranslate()
  const { modelId, labels = [] } = model
  const name = nameOf(model)
  // False without a choice, where no button asks for it.
  const isChosen = choice?.chosenIds.includes(modelId) ?? false
  // Rows out of view are skipped by the browser through content-visibility, which keeps long lists
  // quick. The intrinsic size stands in for their height, 3rem until a row has been drawn once, so
  // that the scroll bar stays steady. Every button carries the model's name in its label, since
  // the icons alone would sound the same in each row.
  return (
    <li
      data-testid={TestId.settings.providerModelItem}
      {...{ [AutomationAdjacentAttr.modelId]: modelId }}
      className="flex items-center gap-3 px-3 py-2 [contain-intrinsic-size:auto_3rem] [content-visibility:auto]"
    >
      <ModelIcon modelId={modelId} providerId={providerId} size={20} />
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-1.5">
          <span
            dir="auto"
            title={name}
            className={`truncate ${labels.includes('recommended') ? 'text-tint-brand' : ''}`.trim()}
          >
            {name}
          </span>
          <ModelLabels labels={labels} />
        </div>
        <ModelFacts model={model} />
      </div>
      {onEditModel && (
        <ActionIcon
          aria-label={t('{{label}}: {{value}}', { label: t('Edit'), value: name })}
          data-testid={TestId.settings.providerModelEdit}
          onClick={() => onEditModel(model)}
        >
          <IconPencil size={17} />
        </ActionIcon>
      )}
      {onDeleteModel && (
        <ActionIcon
          aria-label={t('{{label}}: {{value}}', { label: t('Delete'), value: name })}
          data-testid={TestId.settings.providerModelDelete}
          onClick={() => onDeleteModel(modelId)}
        >
          <IconTrash size={17} />
        </ActionIcon>
      )}
      {choice && (
        // One button for both, so that the keyboard stays where it is.
        <ActionIcon
          aria-label={t('{{label}}: {{value}}', { label: isChosen ? t('Remove') : t('Add'), value: name })}
          className={isChosen ? 'text-tint-error' : 'text-tint-success'}
          onClick={() => (isChosen ? choice.remove(modelId) : choice.add(model))}
        >
          {isChosen ? <IconCircleMinus size={20} /> : <IconCirclePlus size={20} />}
        </ActionIcon>
      )}
    </li>
  )
}

/**
 * Each fact is shown only when it is known.
 */
function ModelFacts({ model: { type, capabilities = [], contextWindow, maxOutput } }: { model: ProviderModelInfo }) {
  const t = useTranslate()
  // A missing type counts as chat, and chat has no text, so neither gets a badge: only the less
  // common kinds are named.
  const kind = { embedding: t('Embedding'), rerank: t('Rerank'), image: t('Image'), chat: undefined }[type ?? 'chat']
  // Spells out the label and the unit for the tooltip, while the row itself has room for just the
  // short number.
  const count = (label: string, tokens: number) =>
    t('{{label}}: {{value}}', { label, value: `${formatCompactNumber(tokens)} ${t('tokens')}` })
  // The double negation matters: a limit of 0 would otherwise be drawn as the text 0. When no fact
  // applies, the element has no children and empty:hidden takes it out of the layout.
  return (
    <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1 text-xs text-tint-tertiary empty:hidden">
      {kind && (
        <Badge size="xs" variant="default">
          {kind}
        </Badge>
      )}
      {capabilities.includes('reasoning') && (
        <Fact tells={t('Reasoning')}>
          <IconBulb size={14} className="text-tint-warning" />
        </Fact>
      )}
      {capabilities.includes('vision') && (
        <Fact tells={t('Vision')}>
          <IconEye size={14} className="text-tint-brand" />
        </Fact>
      )}
      {capabilities.includes('tool_use') && (
        <Fact tells={t('Tool Use')}>
          <IconTool size={14} className="text-tint-success" />
        </Fact>
      )}
      {!!contextWindow && (
        <Fact tells={count(t('Context Window'), contextWindow)}>
          <IconDatabase size={14} />
          {formatCompactNumber(contextWindow)}
        </Fact>
      )}
      {!!maxOutput && (
        <Fact tells={count(t('Max Output'), maxOutput)}>
          <IconArrowBarToUp size={14} />
          {formatCompactNumber(maxOutput)}
        </Fact>
      )}
    </div>
  )
}

/**
 * An icon, with or without a number, that is explained by its tooltip. The role and label make
 * screen readers announce the same text as a single picture, in place of the short number inside.
 */
function Fact({ tells, children }: { tells: string; children: ReactNode }) {
  return (
    <AppTooltip label={tells}>
      <span role="img" aria-label={tells} className="flex items-center gap-0.5">
        {children}
      </span>
    </AppTooltip>
  )
}
