import { expect, test } from 'vitest'
import { readGnomeProxy, readKdeProxy, readMacProxy, readWindowsProxy } from './desktop-proxy'

const both = { httpProxy: 'http://proxy:3128', httpsProxy: 'http://proxy:3129' }

const gnome = (mode: string) => `org.gnome.system.proxy autoconfig-url ''
org.gnome.system.proxy ignore-hosts ['localhost', 'intern.test']
org.gnome.system.proxy mode '${mode}'
org.gnome.system.proxy.http enabled false
org.gnome.system.proxy.http host 'proxy'
org.gnome.system.proxy.http port 3128
org.gnome.system.proxy.https host 'proxy'
org.gnome.system.proxy.https port 3129
org.gnome.system.proxy.socks host ''
org.gnome.system.proxy.socks port 0
`
const windows = (enabled: number, servers: string) => `
HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings
    ProxyEnable    REG_DWORD    0x${enabled}
    ProxyServer    REG_SZ    ${servers}
    ProxyOverride    REG_SZ    *.intern.test;<local>
`
const mac = (enabled: number) => `<dictionary> {
  ExceptionsList : <array> {
    0 : *.local
    1 : intern.test
  }
  HTTPEnable : 0
  HTTPSEnable : ${enabled}
  HTTPSPort : 3129
  HTTPSProxy : proxy
}
`

test.each([
  ['GNOME', readGnomeProxy(gnome('manual')), { ...both, noProxy: 'localhost,intern.test' }],
  ['GNOME without one', readGnomeProxy(gnome('none')), {}],
  [
    'KDE',
    readKdeProxy('[Proxy Settings]\nProxyType=1\nhttpProxy=http://proxy 3128\nhttpsProxy=http://proxy:3129'),
    both,
  ],
  ['KDE without one', readKdeProxy('[Proxy Settings]\nProxyType=0\nhttpProxy=http://proxy 3128'), {}],
  [
    'Windows',
    readWindowsProxy(windows(1, 'http=proxy:3128;https=proxy:3129')),
    { ...both, noProxy: '*.intern.test,<local>' },
  ],
  ['Windows with one for all', readWindowsProxy(windows(1, 'proxy:3128')).httpsProxy, 'http://proxy:3128'],
  ['Windows without one', readWindowsProxy(windows(0, 'proxy:3128')), {}],
  ['macOS', readMacProxy(mac(1)), { httpsProxy: both.httpsProxy, noProxy: '*.local,intern.test' }],
  ['macOS without one', readMacProxy(mac(0)).httpsProxy, undefined],
])('the proxy of %s', (_, proxy, expected) => expect(proxy).toEqual(expected))
