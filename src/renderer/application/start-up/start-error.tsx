import { Button, Text, Title } from '@mantine/core'
import { getActionableError } from '../../core/session/session-errors'
import { translate } from '../../locales/translate'
import { useDbSchemaGuardStore } from '../../platform/databases/schema-guard'
import { readInitialTheme } from '../../platform/ui-state/initial-theme'
import { WindowControls } from '../../ui/render/frame/window-controls'
import { ThemeProvider } from '../../ui/render/theme/theme-provider'

/**
 * Takes the program's place when its data cannot be read. Without that data it must not run: the first change would
 * replace what people had.
 */
export function StartError({ error }: { error: unknown }) {
  const isDataTooNew = useDbSchemaGuardStore(guard => guard.schemaTooNewDbName !== null)
  const reason = getActionableError(error)
  const message = reason instanceof Error ? reason.message : String(reason)
  return (
    <ThemeProvider colorScheme={readInitialTheme()} dir="ltr">
      <header data-titlebar className="absolute inset-x-0 top-0 flex h-12 items-center justify-end pe-2">
        <WindowControls />
      </header>
      <main role="alert" className="flex h-full flex-col items-center justify-center gap-4 p-8 text-center">
        <Title order={3}>
          {isDataTooNew ? translate('Your data was created by a newer version of Parlane') : 'Parlane could not start'}
        </Title>
        <Text className="max-w-prose select-text text-balance wrap-anywhere" c="parlane-secondary">
          {isDataTooNew
            ? translate(
                'This version of Parlane cannot read data created by a newer version. Your data is safe — update Parlane to the latest version to continue.',
              )
            : translate.any(message)}
        </Text>
        <Button onClick={() => location.reload()}>{translate('Reload')}</Button>
      </main>
    </ThemeProvider>
  )
}
