/*
 * Runs the catalogue rules over the JSON files of this folder. Each language but English is
 * checked for faults in the texts it has, and only those in the catalogues list for texts it
 * lacks, so a language can be unfinished here as long as people cannot choose it. The last test
 * gives the rules wrong texts to show that they notice.
 */
import { expect, test } from 'vitest'
import { LANGUAGES } from '../../shared/settings/languages'
import { findFaults, listMissing } from './catalogue-rules'
import { catalogues } from './catalogues'

type Texts = Record<string, string>

const files = import.meta.glob<Texts>('./*.json', { eager: true, import: 'default' })
const translated = LANGUAGES.filter(language => language !== 'en')

test.each(translated)('%s: each text keeps its values and the rules of its language', language => {
  // Each language needs a file of its name; without one, there is no object to read and the test
  // throws.
  expect(findFaults(language, files[`./${language}.json`]!)).toEqual([])
})

test.each(Object.keys(catalogues))('%s, which people can choose, lacks no text', language => {
  expect(listMissing(files[`./${language}.json`]!)).toEqual([])
})

test('a slip of the pen is found', () => {
  const slips = {
    '{{count}} steps': '个步骤',
    'You can also adjust Max Output Tokens in <settings>Conversation Settings</settings>.':
      '也可在<settings>对话设置中调整。',
    '1. Your chat history on web version can only be stored in the browser cache (unreliable - it may be cleaned by browser). \n2. MCP and Knowledge Base are currently supported on the desktop app only. ':
      '1. 网页版的聊天记录只能保存在浏览器缓存中。 ',
    Settings: '設定',
    Cancel: 'Cancel',
    'About ': '关于',
  }
  // One fault for each slip, in the order above. The part before the first colon is the name of
  // the rule.
  expect(findFaults('zh-Hans', slips).map(fault => fault.split(':')[0])).toEqual([
    'values {{…}}',
    'tags',
    'lines and Markdown',
    'other script',
    'still English',
    'no text of the program',
  ])
})
