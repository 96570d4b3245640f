// The settings of a backup take the place of today's. Most hold no keys, as that is what people get unless they ask for
// them; and somebody may have made the backup to get at the keys that are here, or to start a program.
import { isEqual, mapValues, omit, omitBy, uniq, uniqBy } from 'es-toolkit'
import { isRecord } from '../../../shared/records'

type Fields = Record<string, unknown>

/** Today's settings, and what a backup without keys would hold of them. */
interface Today {
  settings: unknown
  withoutSecrets: unknown
}

export interface RestoredSettings {
  settings: Fields
  /** Servers of tools that the backup has switched on, and that are off now. */
  switchedOffServers: string[]
  /** Where people's words may go from now on, and did not before. */
  newAddresses: string[]
}

/** What the backup was not given stays as it is today: keys and passwords, and providers and servers that came later. */
export function restoreSettings(restored: Fields, today: Today): RestoredSettings {
  const current = fieldsOf(today.settings)
  const bare = fieldsOf(today.withoutSecrets)
  const { providers: _, customProviders, mcp, loftwellSlugs, loftwellSessionPublications, ...others } = restored
  const { servers, switchedOffServers, oauth } = restoreServers(
    fieldsOf(mcp),
    fieldsOf(current.mcp),
    fieldsOf(bare.mcp),
  )

  const [ofToday, ofBare, ofBackup] = [current, bare, restored].map(settings => fieldsOf(settings.providers))
  const merged = {
    providers: { ...ofToday, ...ofBackup },
    customProviders: addMissing(entriesOf(customProviders), current.customProviders),
  }
  /** A provider has two records, and either may lead the keys of the other elsewhere. */
  const isSamePlace = (id: string) =>
    [current, bare].some(settings => isEqual(addressOf(settings, id), addressOf(merged, id)))
  const restoreProvider = (id: string, provider: unknown, known: unknown, bareKnown: unknown) => {
    if (isSamePlace(id)) return putBack(provider, known, bareKnown)
    return provider === known ? bareKnown : provider
  }
  const settings = {
    ...fieldsOf(putBack(others, omit(current, OWN_RULES), omit(bare, OWN_RULES))),
    providers: mapValues(merged.providers, (provider, id) =>
      restoreProvider(String(id), provider, ofToday?.[id], ofBare?.[id]),
    ),
    customProviders: merged.customProviders.map(provider => {
      const [known, bareKnown] = [current, bare].map(settings => findById(settings.customProviders, provider.id))
      return restoreProvider(String(provider.id), provider, known, bareKnown)
    }),
    mcp: { ...fieldsOf(mcp), servers, oauth },
    // By chat or page, of which some have come since.
    loftwellSlugs: { ...fieldsOf(current.loftwellSlugs), ...fieldsOf(loftwellSlugs) },
    loftwellSessionPublications: {
      ...fieldsOf(current.loftwellSessionPublications),
      ...fieldsOf(loftwellSessionPublications),
    },
  }
  const moved = uniq([...Object.keys(merged.providers), ...merged.customProviders.map(({ id }) => String(id))])
    .filter(id => !isSamePlace(id))
    .flatMap(id => listTexts(addressOf(merged, id)).filter(text => /[.:/@]/.test(text)))
  const known = new Set([current, bare].flatMap(listTexts))
  const found = listTexts([others, omit(fieldsOf(mcp), ['servers', 'oauth'])]).filter(text => ADDRESS.test(text))
  const isNew = (text: string) => text !== '' && !known.has(text)
  return {
    settings,
    switchedOffServers,
    newAddresses: uniq([...moved, ...[...listTexts(others.proxy), ...found].filter(isNew)]),
  }
}

const ADDRESS = /^\s*[a-z][a-z\d+.-]*:\/\//i

const listTexts = (value: unknown): string[] =>
  typeof value === 'string' ? [value] : Object.values(Object(value)).flatMap(listTexts)

const OWN_RULES = ['providers', 'customProviders', 'mcp', 'loftwellSlugs', 'loftwellSessionPublications']

/** Wherever the backup holds exactly what it would of today's value, today's value is meant. */
function putBack(restored: unknown, today: unknown, bareToday: unknown): unknown {
  if (isEqual(restored, bareToday)) return today ?? restored
  if (!isRecord(restored) || !isRecord(today) || !isRecord(bareToday)) return restored
  const names = new Set([...Object.keys(restored), ...Object.keys(today)])
  const fields = Array.from(names, name => [name, putBack(restored[name], today[name], bareToday[name])] as const)
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/** Each is a program, or a place that learns what people ask. It runs on only if it is the very one that runs today. */
function restoreServers(restored: Fields, current: Fields, bare: Fields) {
  const switchedOffServers: string[] = []
  const isToday = new Set<unknown>()
  const servers = entriesOf(restored.servers).map(server => {
    const [today, bareToday] = [current, bare].map(({ servers }) => findById(servers, server.id))
    const isSame = [today, bareToday].some(known => known && isEqual(known.transport, server.transport))
    if (today && isSame) {
      isToday.add(server.id)
      return { ...today, enabled: today.enabled === true && server.enabled === true }
    }
    if (server.enabled) switchedOffServers.push(String(server.name))
    return { ...omit(server, ['isKnown']), enabled: false }
  })
  const isKept = (id: string) => isToday.has(id) || !findById(servers, id)
  const oauth = { ...fieldsOf(restored.oauth), ...omitBy(fieldsOf(current.oauth), (_, id) => !isKept(String(id))) }
  return { servers: addMissing(servers, current.servers), switchedOffServers, oauth }
}

/** What has no say in where a provider's requests go. Whatever its records get later counts as part of the address. */
const NO_ADDRESS = [
  ...['name', 'description', 'urls', 'iconUrl', 'models', 'excludedModels', 'activeAuthMode', 'useProxy'],
  ...['deploymentName', 'dalleDeploymentName', 'apiVersion'],
  ...['apiKey', 'accessKey', 'secretKey', 'sessionToken', 'oauth'],
]

/** A provider of people's own has a second record, which counts where the first says nothing. */
function addressOf(settings: Fields, id: string): unknown {
  const { defaultSettings, ...custom } = findById(settings.customProviders, id) ?? {}
  return [fieldsOf(settings.providers)[id], custom, defaultSettings].map(record =>
    omitBy(omit(fieldsOf(record), NO_ADDRESS), value => value === undefined || value === null || value === ''),
  )
}

const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})
/** Whoever switches on one of two with the same id would switch on both. */
const entriesOf = (list: unknown): Fields[] =>
  Array.isArray(list) ? uniqBy(list.filter(isRecord), entry => entry.id ?? entry) : []
const findById = (list: unknown, id: unknown) => entriesOf(list).find(entry => entry.id === id)
const addMissing = (list: readonly Fields[], current: unknown) => [
  ...list,
  ...entriesOf(current).filter(entry => !findById(list, entry.id)),
]
