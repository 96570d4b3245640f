import { createContext } from 'react'
import type { BlockCodeProps } from './block-code'

export interface CodeOptions extends Omit<BlockCodeProps, 'code' | 'language' | 'uniqueId' | 'generating'> {
  /** Names the text around the code. */
  textId?: string
  enableMermaidRendering?: boolean
}

/** How the code blocks of a text look and what they can do. */
export const CodeOptionsContext = createContext<CodeOptions>({})
