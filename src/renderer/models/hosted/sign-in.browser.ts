import { expect, test, vi } from 'vitest'
import { createTestApplication } from '../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { storage } from '../../platform/storage'
import { getUserProfile, type UserProfile } from './account'
import { signIn, signOut } from './sign-in'

vi.mock('./account', { spy: true })

test('a profile that arrives while somebody signs out does not bring the key back', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  vi.spyOn(platform, 'encryptSecret').mockResolvedValue('encrypted')
  let removed = () => {}
  vi.spyOn(storage, 'removeItem').mockReturnValue(new Promise(resolve => (removed = resolve)))
  let arrive = (_: UserProfile) => {}
  vi.mocked(getUserProfile).mockReturnValue(new Promise(resolve => (arrive = resolve)))

  await signIn({ accessToken: 'a', refreshToken: 'r' })
  const leaving = signOut()
  arrive({ email: 'ann@example.com', service_key: 'key' })
  removed()
  await leaving
  expect(rendererApplication.settings.getSettings().serviceKey).toBeUndefined()
})
