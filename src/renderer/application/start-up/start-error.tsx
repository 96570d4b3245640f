import { Button, Text, Title } from '@mantine/core'
import { getActionableError } from '../../core/session/session-errors'
import { translationInstance } from '../../locales/i18n'
import { translate } from '../../locales/translate'
import { useDbSchemaGuardStore } from '../../platform/databases/schema-guard'
import { NoRoomToStartError } from '../../platform/databases/storage-errors'
import { platform } from '../../platform/desktop/platform'
import { readInitialTheme } from '../../platform/ui-state/initial-theme'
import { WindowControls } from '../../ui/render/frame/window-controls'
import { ThemeProvider } from '../../ui/render/theme/theme-provider'
import { UpdateAction } from '../../ui/shell/updates/update-action'
import { StartRefusal } from './start-refusal'

/**
 * Takes the program's place when its data cannot be read. Without that data it must not run: the first change would
 * replace what people had.
 */
export function StartError({ error }: { error: unknown }) {
  const isDataTooNew = useDbSchemaGuardStore(guard => guard.schemaTooNewDbName !== null)
  const { title, text } = isDataTooNew ? describeNewerData() : describe(getActionableError(error))
  const action = error instanceof StartRefusal ? error.action : undefined
  return (
    <ThemeProvider colorScheme={readInitialTheme()} dir={translationInstance.dir()}>
      <header data-titlebar className="absolute inset-x-0 top-0 flex h-12 items-center justify-end pe-2">
        <WindowControls />
      </header>
      <main className="h-full">
        <div role="alert" className="flex h-full flex-col items-center justify-center gap-4 p-8 text-center">
          <Title size="h3">{title}</Title>
          <Text className="max-w-prose select-text text-balance wrap-anywhere" c="parlane-secondary">
            {text}
          </Text>
          {!(error instanceof NoRoomToStartError) && (
            <div className="flex flex-wrap justify-center gap-3">
              {action && <Button onClick={() => void action.run()}>{action.label}</Button>}
              {!action && (!isDataTooNew || platform.isDesktopLike) && (
                <Button variant={isDataTooNew ? 'default' : undefined} onClick={() => location.reload()}>
                  {translate('Reload')}
                </Button>
              )}
              {isDataTooNew && <UpdateAction language={document.documentElement.lang || 'en'} />}
            </div>
          )}
        </div>
      </main>
    </ThemeProvider>
  )
}

const describeNewerData = () => ({
  title: translate('Your data was created by a newer version of Parlane'),
  text: translate(
    'This version of Parlane cannot read data created by a newer version. Your data is safe — update Parlane to the latest version to continue.',
  ),
})

function describe(reason: unknown): { title: string; text: string } {
  if (reason instanceof NoRoomToStartError) {
    return {
      title: translate('Your disk is full'),
      text: translate(
        'Your chats and drafts are safe, but Parlane needs room to open them. Free up at least {{size}} MB: it then goes on by itself.',
        { size: Math.ceil(reason.bytes / 1_000_000) },
      ),
    }
  }
  if (reason instanceof StartRefusal) return { title: reason.title, text: reason.message }
  return {
    title: 'Parlane could not start',
    text: translate.any(reason instanceof Error ? reason.message : String(reason)),
  }
}
