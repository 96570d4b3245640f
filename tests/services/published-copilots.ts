// What the hosted service publishes of copilots: two pages for everybody, one for each tag.
import type { OtherAnswer } from './model-service'
import type { RequestBody } from './wire-formats/wire-format'

/**
 * Dealt out in turn by index, so neighbours in the list have different tags.
 */
const TAGS = ['Writing', 'Learning', 'Travel']

/**
 * The picture travels inside its own address, so showing it needs no request.
 */
const draw = (colour: string, size: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" ${size} viewBox="0 0 4 4"><rect width="4" height="4" fill="${colour}"/><circle cx="2" cy="2" r="1" fill="white"/></svg>`)}`

const NAMES = [
  'Harbour Pilot',
  'Letter Writer',
  'Grammar Coach',
  'Night Train Planner',
  'Story Weaver',
  'Patient Teacher',
  'City Walker',
  'Headline Smith',
  'Vocabulary Trainer',
  'Island Hopper',
  'Speech Polisher',
  'History Guide',
  'Packing Helper',
  'Poem Reader',
  'Maths Companion',
  'Mountain Scout',
  'Editor in Chief',
  'Quiz Master',
  'Ferry Expert',
  'Diary Keeper',
]

/**
 * The remainders leave gaps on purpose-built places: index 3, 7, 11, 15 and 19 have no
 * description, 4, 9, 14 and 19 no avatar, so the last has neither. Creation times lie a day apart,
 * rising with the index.
 */
export const PUBLISHED_COPILOTS = NAMES.map((name, index) => ({
  id: `published-${index}`,
  name,
  prompt: `You are the "${name}".\nAnswer in short sentences, and begin with "Ahoy".`,
  description: index % 4 === 3 ? undefined : `${name} helps with ${TAGS[index % 3]?.toLowerCase()} every day.`,
  avatar:
    index % 5 === 4 ? undefined : { type: 'url', url: draw(`hsl(${index * 40} 60% 40%)`, 'width="80" height="80"') },
  tags: [TAGS[index % 3]],
  screenshots:
    index === 0 ? ['teal', 'navy'].map(colour => ({ type: 'url', url: draw(colour, 'width="800" height="500"') })) : [],
  createdAt: new Date(Date.UTC(2026, 5, 1 + index, 12)).toISOString(),
}))

/** Pages begin where the last one has ended. */
export function listPublishedCopilots({ limit, cursor, tag, search }: RequestBody): OtherAnswer {
  // The default description keeps the word "undefined" out of the searched text.
  const found = PUBLISHED_COPILOTS.filter(
    ({ name, tags, description = '' }) =>
      (!tag || tags.includes(String(tag))) && `${name} ${description}`.toLowerCase().includes(String(search ?? '')),
  )
  // The cursor is a position in the filtered list, so it fits the same tag and search alone. With
  // a limit of 8, all 20 come as 8, 8 and 4, with cursors "8", "16" and then none.
  const start = Number(cursor ?? 0)
  const end = start + Number(limit)
  return { body: { data: found.slice(start, end), next_cursor: end < found.length ? String(end) : undefined } }
}

export const listTags = (): OtherAnswer => ({ body: { data: TAGS } })
