import { DirectionContext, MantineProvider } from '@mantine/core'
import { type ReactNode, useLayoutEffect, useMemo } from 'react'
import { createUiKitTheme, kitVariables } from './theme'

interface ThemeProviderProps {
  /** The colours in effect: "System" is already resolved. */
  colorScheme: 'light' | 'dark'
  dir: 'ltr' | 'rtl'
  /** Of messages, in pixels. The interface keeps its own scale. */
  fontSize?: number
  children: ReactNode
}

const theme = createUiKitTheme()

/** Dresses everything below it and the document itself, since dialogs and menus are drawn outside of the page's root. */
export function ThemeProvider({ colorScheme, dir, fontSize = 14, children }: ThemeProviderProps) {
  useLayoutEffect(() => {
    const root = document.documentElement
    root.dataset.theme = colorScheme
    root.classList.toggle('dark', colorScheme === 'dark')
  }, [colorScheme])
  useLayoutEffect(() => {
    document.documentElement.dir = dir
  }, [dir])
  useLayoutEffect(() => {
    document.documentElement.style.setProperty('--parlane-msg-font-size', `${fontSize}px`)
  }, [fontSize])

  // The language decides the direction, nobody below does.
  const direction = useMemo(() => ({ dir, setDirection: () => {}, toggleDirection: () => {} }), [dir])
  return (
    <DirectionContext value={direction}>
      {/* Without both, the kit keeps a choice of its own in local storage, which wins at the next start. */}
      <MantineProvider
        theme={theme}
        cssVariablesResolver={kitVariables}
        forceColorScheme={colorScheme}
        defaultColorScheme={colorScheme}
      >
        {children}
      </MantineProvider>
    </DirectionContext>
  )
}
