import { chunk } from 'es-toolkit'
import { useEffect, useState } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { translateTexts } from '../../../models/translation/translate-texts'
import { useLanguage, useSettingsStore } from '../../../platform/settings/current-settings'

export interface SkillTranslation {
  name: string
  description: string
}

/** By the folders of the skills. */
export type SkillTranslations = ReadonlyMap<string, SkillTranslation>

const NONE: SkillTranslations = new Map()
const SKILLS_AT_ONCE = 20

/** Names and descriptions in the language of the interface, as they come. What people wrote themselves is sent nowhere. */
export function useSkillTranslation(skills: readonly DiscoveredSkill[] | undefined) {
  const language = useLanguage()
  const isWanted = useSettingsStore(settings => settings.skills.translationEnabled) && language !== 'en'
  const [translations, setTranslations] = useState(NONE)
  const [isTranslating, setTranslating] = useState(false)
  useEffect(() => {
    setTranslations(NONE)
    if (!isWanted || !skills) return
    let isCurrent = true
    const translate = async () => {
      for (const some of chunk(skills.filter(isPublished), SKILLS_AT_ONCE)) {
        const texts = await translateTexts(
          some.flatMap(({ name, description }) => [name, description]),
          language,
        )
        if (!isCurrent) return
        const found = chunk(texts, 2).map(([name = '', description = ''], index) => {
          return [some[index]?.path ?? '', { name, description }] as const
        })
        setTranslations(known => new Map([...known, ...found]))
      }
      setTranslating(false)
    }
    setTranslating(true)
    void translate()
    return () => {
      isCurrent = false
      setTranslating(false)
    }
  }, [skills, language, isWanted])
  return { translations, isTranslating }
}

const isPublished = ({ isBuiltin, source }: DiscoveredSkill) =>
  isBuiltin || source?.type === 'github' || source?.type === 'marketplace'
