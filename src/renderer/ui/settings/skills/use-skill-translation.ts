import { chunk, zip } from 'es-toolkit'
import { useEffect, useEffectEvent, useState } from 'react'
import { translateTexts } from '../../../models/translation/translate-texts'
import { useLanguage, useSettingsStore } from '../../../platform/settings/current-settings'

interface PublishedSkill {
  name: string
  description?: string
}

/** Names and descriptions, by how their authors wrote them. */
export type SkillTranslations = ReadonlyMap<string, string>

const NONE: SkillTranslations = new Map()
const NOTHING_KNOWN = { language: '', translations: NONE }

/**
 * Names and descriptions in the language of the interface, as they come. They go to outside services, so what people wrote
 * themselves has no place among the `skills`, which keep their identity for as long as they stay the same.
 */
export function useSkillTranslation(skills: readonly PublishedSkill[], skillsAtOnce: number) {
  const language = useLanguage()
  const isWanted = useSettingsStore(settings => settings.skills.translationEnabled) && language !== 'en'
  const [known, setKnown] = useState(NOTHING_KNOWN)
  const [isTranslating, setTranslating] = useState(false)
  const translations = known.language === language ? known.translations : NONE
  const isOpen = useEffectEvent((skill: PublishedSkill) => getTexts(skill).some(text => !translations.has(text)))
  useEffect(() => {
    if (!isWanted) return setKnown(NOTHING_KNOWN)
    let isCurrent = true
    const translate = async (open: readonly PublishedSkill[]) => {
      for (const some of chunk(open, skillsAtOnce)) {
        const texts = some.flatMap(getTexts)
        const found = zip(texts, await translateTexts(texts, language))
        if (!isCurrent) return
        setKnown(({ language: before, translations }) => ({
          language,
          translations: new Map([...(before === language ? translations : NONE), ...found]),
        }))
      }
      setTranslating(false)
    }
    setTranslating(true)
    void translate(skills.filter(isOpen))
    return () => {
      isCurrent = false
      setTranslating(false)
    }
  }, [skills, skillsAtOnce, language, isWanted])
  return { translations, isTranslating }
}

const getTexts = ({ name, description }: PublishedSkill) => (description ? [name, description] : [name])
