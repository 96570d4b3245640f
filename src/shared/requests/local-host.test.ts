/*
 * Checks `isLocalHost` at the edges of the private ranges: after 172, the second number counts
 * from 16 to 31. A bare `localhost` fails because it isn't a whole URL.
 */
import { expect, test } from 'vitest'
import { isLocalHost } from './local-host'

test.each([
  ['http://localhost:11434/api', true],
  ['http://127.0.0.1', true],
  ['http://[::1]:1234', true],
  ['http://10.1.2.3', true],
  ['https://192.168.0.9/v1', true],
  ['http://172.16.0.5', true],
  ['http://172.31.255.255', true],
  ['http://172.15.0.1', false],
  ['http://172.32.0.1', false],
  ['http://11.0.0.1', false],
  ['https://127.0.0.1.evil.example', false],
  ['https://10.example.com', false],
  ['localhost', false],
])('%s is local: %s', (address, local) => expect(isLocalHost(address)).toBe(local))
