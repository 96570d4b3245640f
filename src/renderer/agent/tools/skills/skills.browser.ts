/*
 * Runs the install tool and the list of skills against a mocked platform, with real settings and
 * the real toast store. Each test gets new settings and fresh mock results, while the tool itself
 * is built once and shared. The first test follows an installation into settings and toast; the
 * second counts how often the platform is asked for its skills.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { SettingsService } from '../../../core/settings/settings-service'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { getEnabledSkills, notifySkillsChanged, skillsController, subscribeSkillsChanged } from '../../skills/skills'
import { buildInstallSkillTool } from './skill-tools'

const discover = vi.spyOn(platform, 'discoverSkills')
const install = vi.spyOn(platform, 'installSkillFromSandbox')
let settings: SettingsService

beforeEach(() => {
  // Announces a change so that a list held over from an earlier test cannot spoil the call counts.
  notifySkillsChanged()
  const storage = {
    read: async () => undefined,
    write: async () => {},
    flush: async () => {},
    remove: async () => {},
    keep: async () => {},
  }
  settings = new SettingsService(storage, { isDesktopLike: true })
  // Only the members needed here are given, hence the cast. The chat has no messages.
  setRendererApplication({ settings, sessionQueryBridge: { getSession: async () => ({ messages: [] }) } } as never)
  // Resetting also clears recorded calls and results set by a test, so the defaults have to be set
  // again.
  discover.mockReset().mockResolvedValue([])
  install.mockReset().mockResolvedValue({ success: true, skillName: 'pdf' })
})

/**
 * Can be built before beforeEach has run, because the tool fetches the settings only when it is
 * called.
 */
const { tools } = buildInstallSkillTool(
  { sessionId: 'chat', hasFullAccess: false },
  { runs: 'host', sandboxDirectory: 'C:\\room' },
)
const call = (input: object) => (tools.install_skill as any).execute(input, { toolCallId: 'call' })

test('a skill that a model installs is on at once, and only once', async () => {
  const before = settings.getSettings().skills.enabledSkillNames
  // The second round installs the same skill again; the list must still grow by one entry only.
  for (let times = 0; times < 2; times++) expect(await call({ sandboxPath: '~/pdf' })).toMatchObject({ success: true })
  // The leading "~/" is gone by the time the platform is called.
  expect(install).toHaveBeenCalledWith({ sandboxPath: 'pdf', sessionId: 'chat' })
  expect(settings.getSettings().skills.enabledSkillNames).toEqual([...before, 'pdf'])
  const told = uiStore.getState().toasts.at(-1)?.content
  expect(told).toBe('A model has installed and switched on the skill "pdf".')
  expect(tools.install_skill?.description).toContain('workdir to C:/room and')

  install.mockResolvedValue({ success: false, skillName: '', error: 'Too large' })
  expect(await call({ sandboxPath: 'word' })).toEqual({ error: 'Too large' })
})

test('the list of skills is asked for once, and anew after each change', async () => {
  const found = (description: string, isBuiltin: boolean) => ({ name: 'pdf', description, isBuiltin, path: '' })
  // Both share a name, and the installed one is expected to win over the built-in one.
  discover.mockResolvedValue([found('Built in', true), found('Installed', false)])
  const changes = vi.fn()
  const stop = subscribeSkillsChanged(changes)
  expect(await getEnabledSkills(['pdf'])).toEqual([{ name: 'pdf', description: 'Installed', isBuiltin: false }])
  // Even a request for no names would count if it asked the platform again.
  await getEnabledSkills([])
  expect(discover).toHaveBeenCalledTimes(1)

  const remove = vi.spyOn(platform, 'deleteSkill').mockResolvedValue({ success: false })
  await skillsController.deleteSkill('pdf')
  // A deletion that failed changes nothing, so nobody is told.
  expect(changes).not.toHaveBeenCalled()
  remove.mockResolvedValue({ success: true })
  await skillsController.deleteSkill('pdf')
  await getEnabledSkills([])
  expect(changes).toHaveBeenCalledTimes(1)
  expect(discover).toHaveBeenCalledTimes(2)
  // Keeps this listener from outliving the test.
  stop()
})
