import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { prepareFetch, request, setProxy } from './network'

/** Made for this test: for this machine, until 2126, signed by nobody else. */
const KEY = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQg/lxX6Tz+xmpBINFD
GNvwzSDG7HX59qJYicsGRAOjhA+hRANCAASPgV5uS4qcKV01WMHXRpd9ZyTNM6e5
5onTyoq9e6aXfNqsob5j7oAYYn4DyW7KSJMcbhNOpNcOZUsCUXqnm5jF
-----END PRIVATE KEY-----`
const CERTIFICATE = `-----BEGIN CERTIFICATE-----
MIIBmjCCAUGgAwIBAgIUduBYfFuI3gGHf44NPsXL1QT2FVwwCgYIKoZIzj0EAwIw
FDESMBAGA1UEAwwJbG9jYWxob3N0MCAXDTI2MTIzMTA0MDEzN1oYDzIxMjYxMjA3
MDQwMTM3WjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjO
PQMBBwNCAASPgV5uS4qcKV01WMHXRpd9ZyTNM6e55onTyoq9e6aXfNqsob5j7oAY
Yn4DyW7KSJMcbhNOpNcOZUsCUXqnm5jFo28wbTAdBgNVHQ4EFgQUB227Dw6YKes6
enL/XonsRojLT7kwHwYDVR0jBBgwFoAUB227Dw6YKes6enL/XonsRojLT7kwDwYD
VR0TAQH/BAUwAwEB/zAaBgNVHREEEzARgglsb2NhbGhvc3SHBH8AAAEwCgYIKoZI
zj0EAwIDRwAwRAIgaCUxCWlBt1LR0S2KonKMIvQGpCxPyGd7fOg7dFKDzq8CIBGg
99Z+J81LV6YY2lihnSnCmZljovwM8OI4d6+y1w0m
-----END CERTIFICATE-----`

test('a service is reached whose certificate only this system trusts', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'system.pem'), CERTIFICATE)
  vi.stubEnv('SSL_CERT_FILE', join(folder, 'system.pem'))
  const server = createServer({ key: KEY, cert: CERTIFICATE }, (_, answer) => answer.end('here')).listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close().closeAllConnections())
  const address = `https://127.0.0.1:${(server.address() as AddressInfo).port}`

  expect(await (await request(address, {})).text()).toBe('here')
  await prepareFetch()
  expect(await (await fetch(address)).text()).toBe('here')
  await setProxy(null)
  expect(await (await fetch(address)).text()).toBe('here')
})
