/*
 * Holds the decision prompts to agreement with themselves: the actions in the numbered list must
 * be those that the JSON schema permits, with or without a knowledge base.
 */
import { expect, test } from 'vitest'
import {
  constructCombinedSearchAction,
  constructKnowledgeBaseSearchAction,
  constructSearchAction,
} from './search-prompts'

test.each([
  ['the web', constructSearchAction('de'), ['search', 'proceed']],
  ['a knowledge base', constructKnowledgeBaseSearchAction('de'), ['search', 'proceed']],
  ['both', constructCombinedSearchAction('de', true), ['search_knowledge_base', 'search_web', 'proceed']],
  ['the web, with no knowledge base chosen', constructCombinedSearchAction('de', false), ['search_web', 'proceed']],
])('a model that decides on %s is offered just the actions that the schema allows', (_, prompt, actions) => {
  // Works because the schema stands on a line of its own. If none is found, JSON.parse throws on
  // the empty text and the test fails.
  const schema = JSON.parse(/^\{.*\}$/m.exec(prompt)?.[0] ?? '')
  expect(schema.properties.action.enum).toEqual(actions)
  expect(schema.properties.query.description).toMatch(/ in de$/)
  const offered = [...prompt.matchAll(/^(\d)\. "(\w+)":/gm)]
  // Sorted on both sides, as the list begins with "proceed" while the schema ends with it.
  expect(offered.map(([, , action]) => action).sort()).toEqual([...actions].sort())
  expect(offered.map(([, number]) => Number(number))).toEqual(actions.map((_, index) => index + 1))
})
