import { expect, test } from 'vitest'
import { hideSecretsInAddress, hideSecretsInArguments } from './hide-secrets'

test.each([
  ['-y @modelcontextprotocol/server-github --token abc', '-y @modelcontextprotocol/server-github --token _'],
  ['-y @upstash/context7-mcp@1.0.14 --api-key=ctx7', '-y @upstash/context7-mcp@1.0.14 --api-key='],
  [
    'run -i --rm -e GITHUB_TOKEN=ghp ghcr.io/github/github-mcp-server stdio',
    'run -i --rm -e GITHUB_TOKEN= ghcr.io/github/github-mcp-server stdio',
  ],
  [
    'server.py --port 8080 --root /home/me/2024 --password correct',
    'server.py --port 8080 --root /home/me/2024 --password _',
  ],
  ['-p hunter2 -phunter2', '-p _ -'],
  ['server-postgres postgresql://me:secret@localhost:5432/mydb', 'server-postgres postgresql://localhost:5432/mydb'],
  [
    'mcp-remote https://a.example/sse?key=k --header Authorization:Bearer',
    'mcp-remote https://a.example/sse?key= --header _',
  ],
  ['start 3f2a9c81d07b4e55', 'start _'],
])('of the arguments "%s" only secrets go', (args, kept) => {
  expect(
    hideSecretsInArguments(args.split(' '))
      .map(arg => arg || '_')
      .join(' '),
  ).toBe(kept)
})

test.each([
  ['https://mcp.example.com/v1/mcp', 'https://mcp.example.com/v1/mcp'],
  ['https://me:pass@example.com/@me/tools?api_key=k&profile=p#t', 'https://example.com/@me/tools?api_key=&profile='],
  ['https://example.com/s/ZDk4NzY1NDMyMTA5ODc2/mcp', 'https://example.com/s//mcp'],
  ['socks5://me:pass@10.0.0.1:1080', 'socks5://10.0.0.1:1080'],
  ['me:pass@10.0.0.1:1080', '10.0.0.1:1080'],
])('the address %s is kept as %s', (address, kept) => expect(hideSecretsInAddress(address)).toBe(kept))
