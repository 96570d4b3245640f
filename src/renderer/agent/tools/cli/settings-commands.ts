/*
 * Answers two read-only commands about settings from one shared list. listReadable builds it anew
 * for each call, from the current settings and the rows of the table that carry toldAs. One
 * command returns the list whole and the other picks a single entry, so both tell the same values
 * and a row without toldAs stays out of either.
 */
import { readSetting } from '../../../core/settings/setting-path'
import { settingsTable, tabledSettings } from '../../../core/settings/settings-table'
import { rendererApplication } from '../../../platform/application'
import { isMet } from '../../../platform/settings/setting-needs'
import { type DomainCommands, ParlaneCliUsageError, requirePositional } from './command-line'

export const settingsCommands: DomainCommands = {
  'settings list': async () => ({
    readOnly: true,
    changeGuidance:
      "Guide the user to the listed location to make changes manually. Without one this version can't change the setting.",
    settings: await listReadable(),
  }),

  async 'settings get'(parsed) {
    const key = requirePositional(parsed, 'Missing setting key.')
    // Matches the name in toldAs exactly, case included, and not the path in the table.
    const found = (await listReadable()).find(candidate => candidate.key === key)
    if (!found) throw new ParlaneCliUsageError(`Unknown or protected setting: ${key}`)
    return {
      readOnly: true,
      ...found,
      changeGuidance: found.location
        ? `Open Parlane ${found.location} and ask the user to change this setting manually.`
        : "This version of Parlane can't change this setting.",
    }
  },
}

/** As they are now, for whoever may read them. */
async function listReadable() {
  const settings = rendererApplication.settings.getSettings()
  const canUpdate = await isMet('updater')
  return tabledSettings.flatMap(path => {
    const row = settingsTable[path]
    if (!row.toldAs) return []
    // Such a row loses its location, which turns the guidance of 'settings get' into "can't
    // change".
    const isMissing = row.page && row.needs === 'updater' && !canUpdate
    const value = readSetting(settings, path) ?? row.absent
    // A stored value that fits no option is told as it is.
    const option = 'options' in row ? row.options.find(option => option.value === value) : undefined
    const { name: key, description } = row.toldAs
    // The location is where people change it, if anywhere.
    return {
      key,
      value: option?.toldAs ?? value,
      description,
      location: isMissing ? undefined : row.page ? `Settings > ${row.page}` : row.location,
    }
  })
}
