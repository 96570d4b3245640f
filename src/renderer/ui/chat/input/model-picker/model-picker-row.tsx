/*
 * Draws one model of the picker as a button with its icon, name and marks, and a star beside it.
 * The row keeps no state: what it shows comes from its props, and what people do goes out through
 * the shared `actions` object. On a wide window the pointer or the keyboard focus asks for the
 * details and leaving drops them; on a small screen an info button asks for them instead.
 */
import { ActionIcon } from '@mantine/core'
import { IconBulb, IconEye, IconInfoCircle, IconStar, IconStarFilled, IconTool } from '@tabler/icons-react'
import { memo } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { ModelIcon } from '../../../render/model-icon/model-icon'
import { ModelLabels } from '../../../render/model-icon/model-labels'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { AutomationAdjacentAttr, TestId } from '../../../test-ids'
import type { ModelOption } from './model-options'

/**
 * The picker keeps one such object for its rows. A new object at each render would defeat `memo`
 * below and draw each row again.
 */
export interface RowActions {
  /** Also of one that can't be chosen now. */
  select(option: ModelOption): void
  /**
   * `isFavorite` is the state that is wanted, not the present one: the star passes the opposite of
   * what it shows.
   */
  setFavorite(option: ModelOption, isFavorite: boolean): void
  /** On a small screen a sheet tells more; elsewhere a card, beside the row under the pointer. */
  showDetails(option: ModelOption, row: HTMLElement): void
  hideDetails(): void
}

interface ModelPickerRowProps {
  option: ModelOption
  isSelected: boolean
  isFavorite: boolean
  actions: RowActions
  /** For a list that mixes providers. */
  showsProvider?: boolean
}

/**
 * `memo` compares the props one by one, so `option` and `actions` must keep their identity for a
 * row to be skipped.
 */
export const ModelPickerRow = memo((props: ModelPickerRowProps) => {
  const { option, isSelected, isFavorite, actions, showsProvider = false } = props
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const { providerId, providerName, modelId, name, capabilities, labels, disabledReason } = option
  const Star = isFavorite ? IconStarFilled : IconStar
  // The button is only marked `aria-disabled`, so a click on a model that can't be chosen still
  // arrives here. A small screen has no hover card to tell the reason, so there the click opens
  // the details as well.
  const choose = (row: HTMLElement) => {
    actions.select(option)
    if (disabledReason && isSmall) actions.showDetails(option, row)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: these only show the card that tells more
    <div
      className="model-row"
      onPointerEnter={({ pointerType, currentTarget }) => {
        // A touch enters the row too, and on a wide touch screen it would open the card at each
        // tap.
        if (!isSmall && pointerType === 'mouse') actions.showDetails(option, currentTarget)
      }}
      onPointerLeave={() => {
        if (!isSmall) actions.hideDetails()
      }}
      onFocus={({ target, currentTarget }) => {
        // Focus that comes from a mouse click doesn't match `:focus-visible`, so it opens no card.
        // React lets focus bubble, so the star counts as well as the model's button.
        if (!isSmall && target.matches(':focus-visible')) actions.showDetails(option, currentTarget)
      }}
      onBlur={() => {
        if (!isSmall) actions.hideDetails()
      }}
    >
      <button
        type="button"
        className="model-option"
        data-testid={TestId.model.option}
        data-provider-id={providerId}
        {...{ [AutomationAdjacentAttr.modelId]: modelId }}
        aria-current={isSelected || undefined}
        aria-disabled={disabledReason !== undefined || undefined}
        aria-description={disabledReason}
        onClick={event => choose(event.currentTarget)}
      >
        <ModelIcon modelId={option.modelId} providerId={option.providerId} size={20} />
        <span data-testid={TestId.model.optionName} dir="auto" className="truncate">
          {name}
        </span>
        {showsProvider && (
          <span dir="auto" className="shrink-[2] truncate text-tint-tertiary">
            ({providerName})
          </span>
        )}
        <ModelLabels labels={labels} />
        {capabilities.includes('vision') && (
          <IconEye size={14} role="img" aria-label={t('Vision')} className="shrink-0 text-tint-tertiary" />
        )}
        {capabilities.includes('reasoning') && (
          <IconBulb size={14} role="img" aria-label={t('Reasoning')} className="shrink-0 text-tint-tertiary" />
        )}
        {capabilities.includes('tool_use') && (
          <IconTool size={14} role="img" aria-label={t('Tool Use')} className="shrink-0 text-tint-tertiary" />
        )}
      </button>
      {isSmall && (
        <ActionIcon aria-label={t('Model details')} onClick={event => actions.showDetails(option, event.currentTarget)}>
          <IconInfoCircle size={18} />
        </ActionIcon>
      )}
      <ActionIcon
        className="model-star"
        data-on={isFavorite || undefined}
        aria-label={isFavorite ? t('Remove from favorites') : t('Add to favorites')}
        onClick={() => actions.setFavorite(option, !isFavorite)}
      >
        <Star size={16} />
      </ActionIcon>
    </div>
  )
})
// An arrow function inside `memo` has no name of its own for the developer tools.
ModelPickerRow.displayName = 'ModelPickerRow'
