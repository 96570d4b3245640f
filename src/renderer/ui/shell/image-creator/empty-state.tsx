/*
 * Fills the page before there is a picture, with an illustration, a short instruction and either
 * links to providers or example prompts. Which of the two appears depends on isMissingModel.
 * Clicking an example hands its translated text to the parent, which does the rest.
 */
import { IconBuildingSkyscraper, IconCoffee, IconMountain, IconPalette, IconPaw } from '@tabler/icons-react'
import { useCurrentGeneratingId } from '../../../engine/pictures/current-generation'
import type { PlainTextKey } from '../../../locales/text-keys'
import { useTranslate } from '../../../locales/translate'
import { CreatorIllustration } from './creator-illustration'
import { ProviderLinks } from './provider-links'

/**
 * Each prompt is a translation key, and satisfies checks that while as const keeps the literal
 * types t needs. The same key also identifies the list item.
 */
const EXAMPLES = [
  { prompt: 'A serene mountain landscape at sunset', icon: IconMountain },
  { prompt: 'A futuristic city with flying cars', icon: IconBuildingSkyscraper },
  { prompt: 'A cozy coffee shop interior', icon: IconCoffee },
  { prompt: 'An abstract painting with vibrant colors', icon: IconPalette },
  { prompt: 'A cute rabbit in Pixar animation style', icon: IconPaw },
] as const satisfies { prompt: PlainTextKey; icon: unknown }[]

interface EmptyStateProps {
  /**
   * Replaces the examples with provider links, whereas a false isReady leaves them in view but
   * disabled.
   */
  isMissingModel: boolean
  /** Whether there is a model yet that would make an example. */
  isReady: boolean
  /**
   * Gets the prompt in the language of the interface, exactly as the button shows it, not the
   * English key.
   */
  onChoose: (prompt: string) => void
}

/** Before the first picture: what can be done here, and examples that are made at once. */
export function EmptyState({ isMissingModel, isReady, onChoose }: EmptyStateProps) {
  const t = useTranslate()
  // Any running generation blocks the examples, whichever record it belongs to.
  const isBusy = useCurrentGeneratingId() !== null
  return (
    <div className="m-auto flex w-full max-w-2xl flex-col items-center gap-3 py-6 text-center">
      <CreatorIllustration />
      <h2 className="text-xl font-semibold text-balance">{t('Create amazing images')}</h2>
      <p className="max-w-md text-balance text-tint-secondary">
        {t('Describe the image you want to generate. Be as detailed as possible for best results.')}
      </p>
      {isMissingModel ? (
        <ProviderLinks />
      ) : (
        <ul className="mt-3 flex flex-wrap justify-center gap-2">
          {EXAMPLES.map(({ prompt, icon: Icon }) => (
            <li key={prompt}>
              <button
                type="button"
                className="creator-example"
                disabled={isBusy || !isReady}
                onClick={() => onChoose(t(prompt))}
              >
                <Icon size={16} className="shrink-0 text-tint-brand" aria-hidden />
                {t(prompt)}
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
