// Ready-made beginnings for people who wonder what to ask first. The prompts are long: load this only to show the cards.
import type { PlainTextKey } from '../../locales/text-keys'
import ACADEMIC_WRITING_PROMPT_EN from './prompts/academic-writing-en.md?raw'
import ACADEMIC_WRITING_PROMPT_ZH from './prompts/academic-writing-zh.md?raw'
import DOCUMENT_SUMMARY_PROMPT_EN from './prompts/document-summary-en.md?raw'
import DOCUMENT_SUMMARY_PROMPT_ZH from './prompts/document-summary-zh.md?raw'
import EXAM_PREP_PROMPT_EN from './prompts/exam-prep-en.md?raw'
import EXAM_PREP_PROMPT_ZH from './prompts/exam-prep-zh.md?raw'
import RESUME_ASSISTANT_PROMPT_EN from './prompts/resume-assistant-en.md?raw'
import RESUME_ASSISTANT_PROMPT_ZH from './prompts/resume-assistant-zh.md?raw'
import STORY_CREATION_PROMPT_EN from './prompts/story-creation-en.md?raw'
import STORY_CREATION_PROMPT_ZH from './prompts/story-creation-zh.md?raw'
import WEBPAGE_BUILDER_PROMPT_EN from './prompts/webpage-builder-en.md?raw'
import WEBPAGE_BUILDER_PROMPT_ZH from './prompts/webpage-builder-zh.md?raw'
import { appendScenarioMarker } from './scenario-marker'

/** What the chat begins with. */
export interface ScenarioContent {
  /**
   * A finished text in one language, unlike titleKey of a Scenario, which is a key of the locale
   * texts.
   */
  sessionTitle: string
  firstUserMessage: string
  /**
   * In NEW_USER_SCENARIOS this is the text of a prompt file as imported. The marker is added only
   * in what resolveScenarioContent returns, so a prompt read straight from the list has not been
   * marked yet.
   */
  systemPrompt: string
}

/**
 * A closed set: a scenario with any other icon name fails to compile.
 */
export type ScenarioIconName = 'document' | 'resume' | 'academic' | 'exam' | 'webpage' | 'story'

/** In Chinese, and in English for everybody else. */
export interface Scenario extends ScenarioContent {
  /**
   * Becomes part of the marker, as in "parlane:onboarding-scenario:exam-prep". A prompt marked
   * under an old id is still recognised by hasScenarioMarker, which looks only for the fixed
   * beginning, but appendScenarioMarker would add a second marker for the new id.
   */
  id: string
  titleKey: PlainTextKey
  descriptionKey: PlainTextKey
  icon: ScenarioIconName
  /**
   * The fields inherited from ScenarioContent hold the Chinese texts, and this one their English
   * counterparts. Reading scenario.systemPrompt directly therefore gives Chinese whatever the
   * user's language is; resolveScenarioContent makes the choice.
   */
  english: ScenarioContent
}

/** In the order of the cards. */
export const NEW_USER_SCENARIOS: readonly Scenario[] = [
  {
    id: 'document-summary',
    titleKey: 'Document Summary',
    descriptionKey: 'Quickly extract summaries, key points, and conclusions',
    icon: 'document',
    sessionTitle: '场景示范-文档总结提炼',
    firstUserMessage: '帮我总结文件内容',
    systemPrompt: DOCUMENT_SUMMARY_PROMPT_ZH,
    english: {
      sessionTitle: 'Scenario Demo - Document Summary',
      firstUserMessage: 'Help me summarize the file content.',
      systemPrompt: DOCUMENT_SUMMARY_PROMPT_EN,
    },
  },
  {
    id: 'resume-assistant',
    titleKey: 'Resume Assistant',
    descriptionKey: 'Convert the resume into HTML format, allowing for easy modification and export.',
    icon: 'resume',
    sessionTitle: '场景示范-简历助手',
    firstUserMessage: '请帮我把简历转成HTML格式',
    systemPrompt: RESUME_ASSISTANT_PROMPT_ZH,
    english: {
      sessionTitle: 'Scenario Demo - Resume Assistant',
      firstUserMessage: 'Please help me convert my resume to HTML format.',
      systemPrompt: RESUME_ASSISTANT_PROMPT_EN,
    },
  },
  {
    id: 'academic-writing',
    titleKey: 'Academic Writing Assistant',
    descriptionKey: 'Organize paper ideas, outlines, and polished wording',
    icon: 'academic',
    sessionTitle: '场景示范-学术写作辅助',
    firstUserMessage: '辅助我完成论文',
    systemPrompt: ACADEMIC_WRITING_PROMPT_ZH,
    english: {
      sessionTitle: 'Scenario Demo - Academic Writing Assistant',
      firstUserMessage: 'Help me complete a paper.',
      systemPrompt: ACADEMIC_WRITING_PROMPT_EN,
    },
  },
  {
    id: 'exam-prep',
    titleKey: 'Exam Prep',
    descriptionKey: 'Explain questions, organize key points, and teach step by step',
    icon: 'exam',
    sessionTitle: '场景示范-应试备考',
    firstUserMessage: '帮助我进行备考',
    systemPrompt: EXAM_PREP_PROMPT_ZH,
    english: {
      sessionTitle: 'Scenario Demo - Exam Prep',
      firstUserMessage: 'Help me prepare for an exam.',
      systemPrompt: EXAM_PREP_PROMPT_EN,
    },
  },
  {
    id: 'webpage-builder',
    titleKey: 'Webpage Builder',
    descriptionKey: 'Turn an idea into an interactive webpage',
    icon: 'webpage',
    sessionTitle: '场景示范-网页制作',
    firstUserMessage: '我想要制作一个网页',
    systemPrompt: WEBPAGE_BUILDER_PROMPT_ZH,
    english: {
      sessionTitle: 'Scenario Demo - Webpage Builder',
      firstUserMessage: 'I want to create a web page.',
      systemPrompt: WEBPAGE_BUILDER_PROMPT_EN,
    },
  },
  {
    id: 'story-creation',
    titleKey: 'Story Creation',
    descriptionKey: 'Generate worlds, plot branches, character profiles, and dialogue',
    icon: 'story',
    sessionTitle: '场景示范-故事创作',
    firstUserMessage: '请帮我开始一个故事创作',
    systemPrompt: STORY_CREATION_PROMPT_ZH,
    english: {
      sessionTitle: 'Scenario Demo - Story Creation',
      firstUserMessage: 'Please help me start creating a story.',
      systemPrompt: STORY_CREATION_PROMPT_EN,
    },
  },
]

/**
 * Turns a scenario into what a chat can begin with: it picks one of the two languages, then marks
 * the prompt. The result is a new object, so the shared list stays as it was.
 */
export function resolveScenarioContent(scenario: Scenario, language: string): ScenarioContent {
  // Lower case comes first so that "ZH-hant" matches as well. The prefix covers "zh-Hans" and
  // "zh-Hant" alike, which both get the same Chinese text, while "de" falls through to English.
  const isChinese = language.toLowerCase().startsWith('zh')
  // Both sides have the shape of ScenarioContent, so one destructuring serves either. Only these
  // fields are taken, which keeps the id, the card's keys and the other language out of the
  // result; a field added to ScenarioContent has to be passed on here too.
  const { sessionTitle, firstUserMessage, systemPrompt } = isChinese ? scenario : scenario.english
  // The id comes from the scenario and not from the chosen language, so the Chinese and the
  // English prompt carry the same marker.
  return { sessionTitle, firstUserMessage, systemPrompt: appendScenarioMarker(systemPrompt, scenario.id) }
}
