/*
 * Checks which key the settings hold after signing in and out, with the profile request mocked and
 * a test application in place of the real one. The first test runs the profile query again and
 * again with different answers; the second holds requests open to fix the order in which they
 * finish.
 */
import { expect, test, vi } from 'vitest'
import { createTestApplication } from '../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { storage } from '../../platform/storage'
import { getUserProfile, type UserProfile } from './account'
import { signIn, signOut, userProfileQuery } from './sign-in'

// Keeps the real functions of the module but lets each test replace their answers.
vi.mock('./account', { spy: true })

const getKey = () => rendererApplication.settings.getSettings().serviceKey

test('a key that people typed stays until the account brings one, and so does one that they type then', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  vi.spyOn(platform, 'encryptSecret').mockResolvedValue('encrypted')
  const readProfile = async (service_key?: string) => {
    vi.mocked(getUserProfile).mockResolvedValue({ email: 'ann@example.com', service_key })
    await rendererApplication.queryClient.fetchQuery(userProfileQuery)
    return getKey()
  }
  rendererApplication.settings.updateSettings({ serviceKey: 'typed' })
  vi.mocked(getUserProfile).mockResolvedValue({ email: 'ann@example.com' })
  await signIn({ accessToken: 'a', refreshToken: 'r' })
  expect(await readProfile()).toBe('typed')
  // The key still equals the one noted at sign-in, so the account's takes its place and the note
  // is cleared.
  expect(await readProfile('of the account')).toBe('of the account')
  rendererApplication.settings.updateSettings({ serviceKey: 'another' })
  // With the note cleared, "another" matches nothing from before and counts as entered since, so
  // it stays.
  expect(await readProfile('of the account')).toBe('another')
})

test('a profile that arrives while somebody signs out does not bring the key back', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  vi.spyOn(platform, 'encryptSecret').mockResolvedValue('encrypted')
  let removed = () => {}
  // Held open so that the profile can arrive before the removal is over.
  vi.spyOn(storage, 'removeItem').mockReturnValue(new Promise(resolve => (removed = resolve)))
  let arrive = (_: UserProfile) => {}
  vi.mocked(getUserProfile).mockReturnValue(new Promise(resolve => (arrive = resolve)))

  await signIn({ accessToken: 'a', refreshToken: 'r' })
  const leaving = signOut()
  // By now `signOut` has run up to its last await: the key is cleared and the query removed, which
  // aborts its signal. The profile is therefore dropped before it reaches the settings.
  arrive({ email: 'ann@example.com', service_key: 'key' })
  removed()
  await leaving
  expect(getKey()).toBeUndefined()
})
