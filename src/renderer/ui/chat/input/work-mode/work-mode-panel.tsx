import './work-mode.css'
import { ActionIcon, Divider } from '@mantine/core'
import { IconArrowLeft, IconChevronRight, IconSettings } from '@tabler/icons-react'
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslate } from '../../../../locales/translate'
import { featureFlags } from '../../../../platform/feature-flags'
import { TestId } from '../../../test-ids'
import { BUILT_IN, EXTENSIONS, type Feature } from './features'
import { ModeSection } from './mode-section'
import { leaveForSettings, type PanelChat } from './panel-chat'
import { placeSubPage, SUB_PAGE_WIDTH } from './sub-page-place'
import { type OpenFeature, useOpenFeature } from './use-open-feature'

interface WorkModePanelProps {
  chat: PanelChat
  /** In a sheet a feature's page takes the place of the rows, and opens with a press alone. */
  isSheet: boolean
}

/** All that decides how the next reply of a chat comes about: rows for each feature, with a page behind them. */
export function WorkModePanel({ chat, isSheet }: WorkModePanelProps) {
  const t = useTranslate()
  const panel = useRef<HTMLDivElement>(null)
  const features = useOpenFeature()
  const { opened } = features
  const goBack = () => {
    flushSync(features.close) // In a sheet the rows are hidden before that.
    opened?.row.focus()
  }

  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    if (!opened) return chat.close()
    opened.row.focus() // Which opens its page, too.
    features.close()
  }
  const row = (feature: Feature) => (
    <FeatureRow key={feature.label} feature={feature} chat={chat} isSheet={isSheet} features={features} />
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears what its controls are used with
    <div
      ref={panel}
      className={isSheet ? '-mx-3' : undefined}
      data-testid={TestId.agent.modePanel}
      onMouseLeave={isSheet ? undefined : features.closeSoon}
      onKeyDown={isSheet ? undefined : handleKeyDown}
    >
      {/* Above the switch there is the rest of the window; a sheet scrolls by itself. */}
      <div
        className={`relative p-1 ${isSheet ? '' : 'max-h-[calc(100dvh-7rem)] overflow-y-auto'}`}
        hidden={isSheet && opened !== undefined}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: people look at the mode, no longer at a page */}
        <div onMouseEnter={isSheet ? undefined : features.closeSoon} onFocus={isSheet ? undefined : features.closeSoon}>
          <ModeSection chat={chat} />
        </div>
        <Divider my={4} label={t('Built-in')} />
        {BUILT_IN.map(row)}
        {EXTENSIONS.length > 0 && <Divider my={4} label={t('Extensions')} />}
        {EXTENSIONS.map(row)}
        {!featureFlags.agentMode && (
          <p className="p-2 text-xs text-tint-tertiary">
            {t('Skills, MCP, code execution, and Working Directory are available in the desktop app.')}
          </p>
        )}
      </div>
      {opened && isSheet && <FeaturePage key={opened.feature.label} chat={chat} opened={opened} onBack={goBack} />}
      {opened && !isSheet && (
        <BesidePanel panel={panel} opened={opened} onStay={features.stay}>
          <FeaturePage key={opened.feature.label} chat={chat} opened={opened} />
        </BesidePanel>
      )}
    </div>
  )
}

interface FeatureRowProps extends WorkModePanelProps {
  feature: Feature
  features: ReturnType<typeof useOpenFeature>
}

function FeatureRow({ feature, chat, isSheet, features }: FeatureRowProps) {
  const t = useTranslate()
  const button = useRef<HTMLButtonElement>(null)
  const { label, noTranslate, icon: Icon, Summary, Tag, Switch, Notice } = feature
  const isOpen = features.opened?.feature === feature
  const disabled = (feature.needsWorkMode && chat.status.capabilitiesDisabled) || undefined
  const preview = () => {
    if (!isSheet && button.current) features.preview({ feature, row: button.current, isEntered: false })
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button within does the same with a key */}
      <div
        className="work-mode-row"
        data-open={isOpen || undefined}
        onMouseEnter={preview}
        onMouseLeave={isSheet ? undefined : features.stay}
      >
        <button
          ref={button}
          type="button"
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          aria-disabled={disabled}
          onFocus={preview}
          onClick={({ currentTarget, detail }) => {
            if (disabled && isSheet) return
            features.open({ feature, row: currentTarget, isEntered: isSheet || detail === 0 })
          }}
        >
          <Icon size={18} className="shrink-0" aria-hidden />
          <span className="min-w-0 truncate">{noTranslate ? label : t(label)}</span>
          {Summary && <Summary chat={chat} />}
          {Tag && <Tag chat={chat} />}
          {!Tag && !Switch && (
            <IconChevronRight size={16} className="ms-auto shrink-0 text-tint-tertiary rtl:-scale-x-100" aria-hidden />
          )}
        </button>
        {Switch && <Switch chat={chat} />}
      </div>
      {Notice && <Notice chat={chat} />}
    </>
  )
}

interface FeaturePageProps {
  chat: PanelChat
  opened: OpenFeature
  /** Without it the rows are still there. */
  onBack?: () => void
}

function FeaturePage({ chat, opened: { feature, isEntered }, onBack }: FeaturePageProps) {
  const t = useTranslate()
  const page = useRef<HTMLDivElement>(null)
  const { label, noTranslate, settingsPath, SettingsGate, needsWorkMode, Page } = feature
  useEffect(() => {
    if (isEntered) page.current?.focus()
  }, [isEntered])
  const name = noTranslate ? label : t(label)
  const settings = settingsPath && (
    <ActionIcon
      aria-label={t('Settings')}
      disabled={needsWorkMode && chat.status.capabilitiesDisabled}
      onClick={() => leaveForSettings(chat, settingsPath)}
    >
      <IconSettings size={16} />
    </ActionIcon>
  )
  return (
    // Can have the focus, so that a press on its text does not lead out of it.
    <div ref={page} role="dialog" aria-label={name} tabIndex={-1} className="work-mode-page">
      <div className="flex h-8 items-center gap-1 ps-2">
        {onBack && (
          <ActionIcon
            aria-label={t('Back')}
            className="-ms-2"
            data-testid={TestId.agent.modePanelBack}
            onClick={onBack}
          >
            <IconArrowLeft size={18} className="rtl:-scale-x-100" />
          </ActionIcon>
        )}
        <h2 className="flex-1 text-sm font-semibold">{name}</h2>
        {SettingsGate ? <SettingsGate chat={chat}>{settings}</SettingsGate> : settings}
      </div>
      <Divider my={4} />
      <Page chat={chat} />
    </div>
  )
}

interface BesidePanelProps {
  panel: RefObject<HTMLElement | null>
  opened: OpenFeature
  onStay: () => void
  children: React.ReactNode
}

/** Puts a page beside the rows, where the window has room for it. */
function BesidePanel({ panel, opened, onStay, children }: BesidePanelProps) {
  const column = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState({ left: 0, top: 0, width: SUB_PAGE_WIDTH })
  useLayoutEffect(() => {
    const update = () => {
      const [frame, own] = [panel.current?.offsetParent, column.current]
      if (!(frame instanceof HTMLElement) || !own) return
      // The panel grows as it opens. These sizes are those that it comes to.
      const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = frame
      setPlace(
        placeSubPage({
          panel: { left, top, width, height },
          window: { width: window.innerWidth, height: window.innerHeight },
          height: own.offsetHeight,
          isRightToLeft: getComputedStyle(frame).direction === 'rtl',
          rowTop: BUILT_IN.includes(opened.feature) ? getTop(opened.row) : undefined,
        }),
      )
    }
    update()
    // One frame later, as a panel that has grown gets its own place first.
    const observer = new ResizeObserver(() => requestAnimationFrame(update))
    for (const element of [panel.current, column.current, document.body]) if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [panel, opened])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: who is in here wants to stay
    <div ref={column} className="work-mode-column" style={place} onMouseEnter={onStay} onFocus={onStay}>
      {children}
    </div>
  )
}

/** In the panel, whose rows may be scrolled. */
const getTop = (row: HTMLElement) => row.offsetTop - (row.offsetParent?.scrollTop ?? 0)
